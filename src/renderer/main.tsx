import { createRoot } from 'react-dom/client';
import { createHashRouter, RouterProvider } from 'react-router';

import './styles.css';
import { errorTracker } from './lib/error-tracker';
import { stopStrayPresses } from './lib/stray-press';
import { ROUTES } from './routes';

errorTracker.init();
stopStrayPresses();
// Switch off React's own console line about a rendering error. The error tracker would report that line first, without
// the component stack, and then skip the better report of ErrorBoundary as a repetition.
const root = createRoot(document.getElementById('root')!, { onCaughtError: () => {} });
root.render(<RouterProvider router={createHashRouter(ROUTES)} />);
