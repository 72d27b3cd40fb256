import { Popover as Base } from '@base-ui/react/popover';
import { cn } from '@renderer/lib/cn';
import type { ReactElement, ReactNode } from 'react';

import { POPUP } from './styles';

export interface PopoverProps {
  /** The Button or IconButton that opens the popover. */
  trigger: ReactElement<Record<string, unknown>>;
  title?: string;
  /** The popover's name for screen readers, if it has no title. */
  label?: string;
  children: ReactNode;
  side?: 'top' | 'right' | 'bottom' | 'left';
  align?: 'start' | 'center' | 'end';
  /** Only needed if something other than the trigger opens or closes the popover. */
  open?: boolean;
  onOpenChange?: (open: boolean) => void;
  /** Pass a class such as `w-104` to replace the default width of 320 px. */
  className?: string;
}

export function Popover({
  trigger,
  title,
  label,
  children,
  side = 'bottom',
  align = 'end',
  open,
  onOpenChange,
  className,
}: PopoverProps) {
  return (
    <Base.Root open={open} onOpenChange={(next) => onOpenChange?.(next)}>
      <Base.Trigger render={trigger} />
      <Base.Portal>
        <Base.Positioner side={side} align={align} sideOffset={8} collisionPadding={12} className="z-50">
          <Base.Popup
            aria-label={label}
            className={cn(
              POPUP,
              'flex max-h-(--available-height) w-80 max-w-[calc(100vw-1.5rem)] flex-col overflow-y-auto p-4',
              className,
            )}
          >
            {title && <Base.Title className="mb-3 text-lg font-bold">{title}</Base.Title>}
            {children}
          </Base.Popup>
        </Base.Positioner>
      </Base.Portal>
    </Base.Root>
  );
}
