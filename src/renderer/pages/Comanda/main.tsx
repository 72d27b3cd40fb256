/*
 * Starts the page: calls `stopStrayPresses`, then renders `Comanda` into the `root` element.
 */
import './styles.css';
import { stopStrayPresses } from '@renderer/lib/stray-press';
import { createRoot } from 'react-dom/client';

import { Comanda } from './Comanda';

stopStrayPresses();
createRoot(document.getElementById('root')!).render(<Comanda />);
