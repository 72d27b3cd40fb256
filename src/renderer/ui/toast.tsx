import { cn } from '@renderer/lib/cn';
import type { CSSProperties } from 'react';
import { toast as sonner, Toaster as Sonner } from 'sonner';

import { TINTS, type Tone } from './Badge';

export interface ToastOptions {
  description?: string;
  /** Milliseconds on show. */
  duration?: number;
  action?: { label: string; onClick: () => void };
  /** A toast with the same id takes the place of the earlier one. */
  id?: string | number;
  /** For a screen that is pressed where toasts usually stand. */
  position?: 'top-left';
}

/** What has just happened, at the top right. Each call returns the toast's id. */
export const toast = {
  message: (title: string, options?: ToastOptions) => sonner.message(title, options),
  success: (title: string, options?: ToastOptions) => sonner.success(title, { duration: 2500, ...options }),
  info: (title: string, options?: ToastOptions) => sonner.info(title, options),
  warning: (title: string, options?: ToastOptions) => sonner.warning(title, options),
  error: (title: string, options?: ToastOptions) => sonner.error(title, { duration: 7000, ...options }),
  /** Stays until another toast with its id comes, or `dismiss`. */
  loading: (title: string, options?: ToastOptions) => sonner.loading(title, options),
  dismiss: (id?: string | number) => sonner.dismiss(id),
};

const look = (tone: Tone) => cn(TINTS[tone], '[&>[data-icon]]:text-(--tint)');

/** Drawn once, by App. */
export function Toaster() {
  return (
    <Sonner
      position="top-right"
      // Below the header, whose buttons stay within reach.
      offset={{ top: 68, right: 24 }}
      mobileOffset={{ top: 68 }}
      closeButton
      containerAriaLabel="Avisos"
      style={{ '--width': '24rem' } as CSSProperties}
      toastOptions={{
        unstyled: true,
        closeButtonAriaLabel: 'Fechar aviso',
        classNames: {
          toast:
            'flex w-(--width) flex-wrap items-start gap-x-3 gap-y-2.5 rounded-lg border border-line border-l-4 border-l-(--tint) bg-surface p-4 pr-10 text-ink shadow-md',
          icon: 'mt-0.5 shrink-0',
          content: 'min-w-0 flex-1 basis-60',
          title: 'font-semibold',
          description: 'text-sm text-muted',
          actionButton:
            'touch-area ml-8 h-9 rounded-md border border-line-strong px-3 text-sm font-semibold hover:bg-sunken',
          closeButton:
            'absolute top-2 right-2 flex size-8 items-center justify-center rounded-md text-muted hover:bg-sunken',
          default: look('brand'),
          loading: look('brand'),
          success: look('success'),
          info: look('info'),
          warning: look('warning'),
          error: look('danger'),
        },
      }}
    />
  );
}
