import { type TableCall, useTableCallStore } from '@renderer/stores/table-call-store';
import { Badge, Button, IconButton } from '@renderer/ui';
import { X } from 'lucide-react';

/** Lists the tables whose guests have called a waiter or asked for the bill, until staff answer the call. */
export function CallBanner({ onAnswer }: { onAnswer: (call: TableCall) => void }) {
  const { calls, acknowledgeCall } = useTableCallStore();
  const waiting = calls.filter(({ acknowledged }) => !acknowledged);
  if (waiting.length === 0) return null;
  return (
    <section
      aria-labelledby="table-calls"
      className="tint-warning tinted flex max-h-40 shrink-0 flex-wrap items-center gap-2 overflow-y-auto rounded-lg border px-3 py-2"
    >
      <h2 id="table-calls" className="font-bold">
        🛎️ {waiting.length} Chamado(s) de Mesa Ativo(s):
      </h2>
      <ul className="contents">
        {waiting.map((call) => (
          <li
            key={call.id}
            className="border-line bg-surface text-ink flex max-w-full items-center gap-2 rounded-md border py-1 pl-2.5"
          >
            <Badge tone={call.type === 'BILL' ? 'success' : 'warning'}>
              {call.type === 'BILL' ? '🧾 Pediu Conta' : '🔔 Garçom'}
            </Badge>
            <span className="max-w-32 shrink-0 truncate font-bold">Mesa {call.tableNumber}</span>
            <span className="text-muted min-w-0 truncate text-sm">{wishOf(call)}</span>
            <Button size="sm" variant="primary" onClick={() => onAnswer(call)}>
              Atender
            </Button>
            <IconButton size="sm" icon={X} label="Concluir chamado" onClick={() => acknowledgeCall(call.id)} />
          </li>
        ))}
      </ul>
    </section>
  );
}

const wishOf = ({ type, paymentMethod, reason }: TableCall): string =>
  type === 'BILL' ? paymentMethod || 'Cartão' : reason || 'Atendimento';
