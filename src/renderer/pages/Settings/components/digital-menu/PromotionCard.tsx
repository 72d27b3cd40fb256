import { Badge, Button, Card, EmptyState, HeadCell, IconButton, TableFrame, TableHead } from '@renderer/ui';
import { type LucideIcon, Plus, Trash2 } from 'lucide-react';
import type { ReactNode } from 'react';

interface PromotionCardProps {
  title: string;
  /** A text with the number of active entries, such as "2 ativos". */
  count: string;
  description: string;
  addLabel: string;
  onAdd: () => void;
  isEmpty: boolean;
  empty: { icon: LucideIcon; title: string; action: string };
  /** A PromotionTable with the entries. */
  children: ReactNode;
}

/** The card around a list of coupons or notices. */
export function PromotionCard({
  title,
  count,
  description,
  addLabel,
  onAdd,
  isEmpty,
  empty,
  children,
}: PromotionCardProps) {
  return (
    <Card
      flush
      title={
        <span className="flex flex-wrap items-center gap-2">
          {title}
          <Badge tone="brand">{count}</Badge>
        </span>
      }
      description={description}
      actions={
        <Button variant="primary" icon={Plus} onClick={onAdd}>
          {addLabel}
        </Button>
      }
    >
      {isEmpty ? (
        <EmptyState
          icon={empty.icon}
          title={empty.title}
          action={
            <Button variant="ghost" onClick={onAdd} className="text-brand h-auto py-2 whitespace-normal">
              {empty.action}
            </Button>
          }
        />
      ) : (
        children
      )}
    </Card>
  );
}

/**
 * A table of coupons or notices. Its cells have little padding, so that all columns fit beside the list of settings
 * tabs.
 */
export function PromotionTable({ label, heads, children }: { label: string; heads: string[]; children: ReactNode }) {
  return (
    <TableFrame
      label={label}
      className="rounded-none border-0 *:text-sm [&_td]:px-2 [&_th]:px-2 [&_tr>:first-child]:pl-5 [&_tr>:last-child]:pr-3"
    >
      <TableHead>
        {heads.map((head) => (
          <HeadCell key={head}>{head}</HeadCell>
        ))}
        <HeadCell align="right">Status / Ações</HeadCell>
      </TableHead>
      <tbody>{children}</tbody>
    </TableFrame>
  );
}

export interface PromotionHandlers {
  disabled: boolean;
  onSwitch: () => void;
  onRemove: () => void;
}

interface PromotionActionsProps extends PromotionHandlers {
  isLive: boolean;
  /** The button's labels for both states, such as "Ativo" and "Inativo". */
  states: readonly [on: string, off: string];
  removeLabel: string;
}

/** The buttons in a row of the table: one switches the coupon or notice on and off, the other removes it. */
export function PromotionActions({ isLive, states, removeLabel, disabled, onSwitch, onRemove }: PromotionActionsProps) {
  return (
    <span className="flex items-center justify-end gap-1">
      <Button size="sm" variant={isLive ? 'success' : 'secondary'} disabled={disabled} onClick={onSwitch}>
        {isLive ? states[0] : states[1]}
      </Button>
      <IconButton icon={Trash2} label={removeLabel} variant="danger" disabled={disabled} onClick={onRemove} />
    </span>
  );
}
