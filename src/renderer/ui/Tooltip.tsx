import { Tooltip as Base } from '@base-ui/react/tooltip';
import type { ReactElement, ReactNode } from 'react';

import { POPUP_MOTION } from './styles';

export interface TooltipProps {
  label: ReactNode;
  side?: 'top' | 'right' | 'bottom' | 'left';
  /**
   * The element that the tooltip explains. It must also be clear without the tooltip, which touch screens never show.
   */
  children: ReactElement<Record<string, unknown>>;
}

export function Tooltip({ label, side = 'top', children }: TooltipProps) {
  return (
    <Base.Root>
      <Base.Trigger render={children} delay={500} />
      <Base.Portal>
        <Base.Positioner side={side} sideOffset={8} className="z-50">
          <Base.Popup
            className={`bg-ink text-surface max-w-64 rounded-md px-2.5 py-1.5 text-sm font-medium shadow-md ${POPUP_MOTION}`}
          >
            {label}
          </Base.Popup>
        </Base.Positioner>
      </Base.Portal>
    </Base.Root>
  );
}
