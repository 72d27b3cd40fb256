import { useConnection } from '../connection';
import { Spinner } from './Spinner';

/** Stands over the page for as long as the network is in the way. */
export function ConnectionBar() {
  const { connection } = useConnection();
  if (connection === 'good') return null;
  return (
    <output className="bg-amber text-on-amber flex items-center justify-center gap-2 px-4 py-2 text-center text-sm font-semibold">
      <Spinner className="size-4" />
      {connection === 'lost' ? 'Sem conexão. Tentando de novo…' : 'A rede está lenta. Aguarde…'}
    </output>
  );
}
