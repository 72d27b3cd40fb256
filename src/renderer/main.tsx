import { createRoot } from 'react-dom/client';

import './styles.css';
import { App } from './App';
import { errorTracker } from './lib/error-tracker';

errorTracker.init();
createRoot(document.getElementById('root')!).render(<App />);
