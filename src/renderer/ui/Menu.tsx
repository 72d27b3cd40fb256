import { Menu as Base } from '@base-ui/react/menu';
import { cn } from '@renderer/lib/cn';
import type { LucideIcon } from 'lucide-react';
import type { ReactElement } from 'react';

import { LIST_ITEM, POPUP } from './styles';

export interface MenuAction {
  label: string;
  icon?: LucideIcon;
  onSelect: () => unknown;
  danger?: boolean;
  disabled?: boolean;
}

export interface MenuProps {
  /** The Button or IconButton that opens the menu. */
  trigger: ReactElement<Record<string, unknown>>;
  /** `'separator'` draws a line. `false` is skipped, so that callers can write `isOpen && { label: … }`. */
  actions: readonly (MenuAction | 'separator' | false)[];
  align?: 'start' | 'center' | 'end';
}

export function Menu({ trigger, actions, align = 'end' }: MenuProps) {
  return (
    <Base.Root modal={false}>
      <Base.Trigger render={trigger} />
      <Base.Portal>
        <Base.Positioner align={align} sideOffset={6} className="z-50">
          <Base.Popup className={cn(POPUP, 'max-h-(--available-height) min-w-52 overflow-y-auto p-1')}>
            {actions.map((action, index) => {
              if (!action) return null;
              // eslint-disable-next-line react/no-array-index-key -- a separator has no id of its own
              if (action === 'separator') return <Base.Separator key={index} className="border-line my-1 border-t" />;
              const { label, icon: Icon, onSelect, danger, disabled } = action;
              return (
                <Base.Item
                  key={label}
                  disabled={disabled}
                  onClick={() => void onSelect()}
                  className={cn(LIST_ITEM, danger && 'text-danger data-highlighted:bg-danger/10')}
                >
                  {Icon && <Icon aria-hidden className={cn('size-5 shrink-0', !danger && 'text-muted')} />}
                  {label}
                </Base.Item>
              );
            })}
          </Base.Popup>
        </Base.Positioner>
      </Base.Portal>
    </Base.Root>
  );
}
