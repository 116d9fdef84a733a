export { ToastContainer } from './ToastContainer';
