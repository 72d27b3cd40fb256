import { Button } from '@renderer/ui';
import { Check } from 'lucide-react';

export function DoneStep({ onDone }: { onDone: () => void }) {
  return (
    <section className="flex flex-col items-center text-center">
      <span className="bg-success text-on-brand flex size-28 items-center justify-center rounded-full shadow-md">
        <Check aria-hidden className="size-16" strokeWidth={2.5} />
      </span>
      <h1 className="mt-7 mb-8 text-3xl font-bold">Tudo Pronto!</h1>
      <Button variant="primary" size="lg" onClick={onDone}>
        Acessar meu novo PDV
      </Button>
    </section>
  );
}
