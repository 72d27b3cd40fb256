import { orToast } from '@renderer/lib/errors';
import { Button, Card, toast } from '@renderer/ui';
import type { Outcome } from '@shared/types/outcome';
import { MonitorCheck } from 'lucide-react';

import type { Marketplace } from './marketplaces';
import { useTasks } from './useTasks';

interface TakeOverCardProps {
  marketplace: Marketplace;
  takeOver: () => Promise<Outcome>;
  onDone: () => Promise<unknown>;
}

/**
 * Shown if another computer of the restaurant receives the marketplace's orders. Its button makes them arrive on this
 * computer instead.
 */
export function TakeOverCard({ marketplace: { name }, takeOver, onDone }: TakeOverCardProps) {
  const { run, buttonProps } = useTasks<'takeOver'>();

  async function begin() {
    if (!(await orToast(takeOver(), 'Erro ao assumir a loja'))) return;
    toast.success(`Os pedidos do ${name} chegam agora neste computador.`);
    await onDone();
  }

  return (
    <Card title="Loja conectada em outro computador" className="max-w-2xl">
      <p className="text-pretty">
        Os pedidos do {name} chegam em outro computador do restaurante. Se você assumir a loja, eles passam a chegar
        neste, e em até dois minutos o outro deixa de recebê-los.
      </p>
      <Button
        {...buttonProps('takeOver')}
        variant="primary"
        size="lg"
        icon={MonitorCheck}
        onClick={() => run('takeOver', begin)}
        className="mt-4"
      >
        Assumir a loja
      </Button>
    </Card>
  );
}
