import { useConnection } from '../connection';
import { Spinner } from './Spinner';

export function ConnectionBar({ className }: { className: string }) {
  const { connection } = useConnection();
  if (connection === 'good') return null;
  return (
    <output
      className={`bg-amber text-on-amber pointer-events-none mx-auto flex h-6 w-fit items-center gap-2 rounded-full px-4 text-sm font-semibold whitespace-nowrap shadow-md ${className}`}
    >
      <Spinner className="size-4" />
      {connection === 'lost' ? 'Sem conexão. Tentando de novo…' : 'A rede está lenta. Aguarde…'}
    </output>
  );
}
