export { SoundNotice } from './SoundNotice';
export { ToastContainer } from './ToastContainer';
