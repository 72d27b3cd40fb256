import { cn } from '@renderer/lib/cn';
import type { CSSProperties } from 'react';
import { createPortal } from 'react-dom';
import { toast as sonner, Toaster as Sonner } from 'sonner';

import { TINTS, type Tone } from './Badge';

export interface ToastOptions {
  description?: string;
  /** Milliseconds on show. */
  duration?: number;
  action?: { label: string; onClick: () => void };
  /** A toast with the same id takes the place of the earlier one. */
  id?: string | number;
}

const show =
  (kind: 'message' | 'success' | 'info' | 'warning' | 'error' | 'loading', duration?: number) =>
  (title: string, options?: ToastOptions) =>
    sonner[kind](title, { duration, ...options });

/** What has just happened, at the top right. Each call returns the toast's id. */
export const toast = {
  message: show('message'),
  success: show('success', 2500),
  info: show('info'),
  warning: show('warning'),
  error: show('error', 7000),
  /** Stays until another toast with its id comes, or `dismiss`. */
  loading: show('loading'),
  dismiss: (id?: string | number) => sonner.dismiss(id),
};

const look = (tone: Tone) => cn(TINTS[tone], '[&>[data-icon]]:text-(--tint)');

/**
 * Drawn once, by App. One line high, in the strip that the header and the page's margin leave: a notice must never lie
 * over a button that somebody is about to press. It stands beside the page, so that open dialogs don't hide it.
 */
export function Toaster() {
  return createPortal(
    <div data-theme="dark">
      <Sonner
        position="top-right"
        // Beside the header's own buttons.
        offset={{ top: 4, right: 164 }}
        // On a phone it takes the line of the channels, below the menu's button.
        mobileOffset={{ top: 58, left: 12, right: 12 }}
        closeButton
        containerAriaLabel="Avisos"
        style={{ '--width': '28rem', fontFamily: 'inherit' } as CSSProperties}
        toastOptions={{
          unstyled: true,
          closeButtonAriaLabel: 'Fechar aviso',
          classNames: {
            // One that is leaving reaches, unseen, over the page's buttons.
            toast:
              'data-[removed=true]:pointer-events-none flex min-h-12 w-[min(var(--width),100vw-1.5rem)] items-center gap-2.5 rounded-lg border border-line-strong bg-surface py-1 pr-11 pl-3 text-ink shadow-md data-[expanded=false]:data-[front=false]:*:opacity-0!',
            icon: 'shrink-0',
            content: 'min-w-0 flex-1 leading-5',
            title: 'font-semibold',
            description: 'text-sm text-muted',
            actionButton:
              'touch-area h-9 shrink-0 rounded-md border border-line-strong px-3 text-sm font-semibold hover:bg-sunken',
            closeButton:
              'absolute top-1/2 right-1.5 flex size-8 -translate-y-1/2 items-center justify-center rounded-md text-muted hover:bg-sunken',
            default: look('brand'),
            loading: look('brand'),
            success: look('success'),
            info: look('info'),
            warning: look('warning'),
            error: look('danger'),
          },
        }}
      />
    </div>,
    document.body,
  );
}
