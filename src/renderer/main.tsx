import { createRoot } from 'react-dom/client';
import { createHashRouter, RouterProvider } from 'react-router';

import './styles.css';
import { errorTracker } from './lib/error-tracker';
import { stopStrayPresses } from './lib/stray-press';
import { ROUTES } from './routes';

errorTracker.init();
stopStrayPresses();
// ErrorBoundary reports rendering errors together with the component stack. React's own console line is switched off,
// because the error tracker would report it first, without the stack, and then skip the better report as a repetition.
const root = createRoot(document.getElementById('root')!, { onCaughtError: () => {} });
root.render(<RouterProvider router={createHashRouter(ROUTES)} />);
