import { createRoot } from 'react-dom/client';
import { createHashRouter, RouterProvider } from 'react-router';

import './styles.css';
import { errorTracker } from './lib/error-tracker';
import { stopStrayPresses } from './lib/stray-press';
import { ROUTES } from './routes';

errorTracker.init();
stopStrayPresses();
// Stop React from logging rendering errors. The error tracker would report that log line, and then ignore the more
// detailed report from ErrorBoundary as a repetition.
const root = createRoot(document.getElementById('root')!, { onCaughtError: () => {} });
root.render(<RouterProvider router={createHashRouter(ROUTES)} />);
