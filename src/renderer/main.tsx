import { createRoot } from 'react-dom/client';
import { createHashRouter, RouterProvider } from 'react-router';

import './styles.css';
import { errorTracker } from './lib/error-tracker';
import { stopStrayPresses } from './lib/stray-press';
import { ROUTES } from './routes';

errorTracker.init();
stopStrayPresses();
// The boundary that catches a failure reports it, with the components that were being drawn. A line of React's own would
// come first, without them, and that report would pass for a repeat.
const root = createRoot(document.getElementById('root')!, { onCaughtError: () => {} });
root.render(<RouterProvider router={createHashRouter(ROUTES)} />);
