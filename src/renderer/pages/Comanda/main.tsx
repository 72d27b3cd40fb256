import './styles.css';
import { createRoot } from 'react-dom/client';

import { Comanda } from './Comanda';

createRoot(document.getElementById('root')!).render(<Comanda />);
