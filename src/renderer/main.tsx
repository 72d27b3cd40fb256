import { createRoot } from 'react-dom/client';
import { createHashRouter, RouterProvider } from 'react-router';

import './styles.css';
import { errorTracker } from './lib/error-tracker';
import { stopStrayPresses } from './lib/stray-press';
import { ROUTES } from './routes';

errorTracker.init();
stopStrayPresses();
// Keep React from logging rendering errors, or else the error tracker ignores the more detailed report from
// ErrorBoundary.
const root = createRoot(document.getElementById('root')!, { onCaughtError: () => {} });
root.render(<RouterProvider router={createHashRouter(ROUTES)} />);
