import { createRoot } from 'react-dom/client';
import { createHashRouter, RouterProvider } from 'react-router';

import './styles.css';
import { errorTracker } from './lib/error-tracker';
import { stopStrayPresses } from './lib/stray-press';
import { ROUTES } from './routes';

errorTracker.init();
stopStrayPresses();
createRoot(document.getElementById('root')!).render(<RouterProvider router={createHashRouter(ROUTES)} />);
