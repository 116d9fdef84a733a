import { createRoot } from 'react-dom/client';
import { localServices } from './wire/settings';

createRoot(document.getElementById('root')!).render(<h1>Classroom on port {localServices().port}</h1>);
