import { type RefObject, useEffect, useEffectEvent } from 'react';

/** Calls `onKey` for every key pressed while the dialog around `content` is open and no other dialog is above it. */
export function useDialogKeys(content: RefObject<HTMLElement | null>, onKey: (event: KeyboardEvent) => void): void {
  const onKeyDown = useEffectEvent((event: KeyboardEvent) => {
    // Look for the top dialog, not for the event's target: after a focused button was removed or disabled, the target is
    // the page.
    const top = [...document.querySelectorAll('[role=dialog]')].at(-1);
    if (top?.contains(content.current)) onKey(event);
  });

  useEffect(() => {
    // Listens in the capture phase, because the dialog stops the arrow keys' events before they bubble up to the
    // window.
    window.addEventListener('keydown', onKeyDown, { capture: true });
    return () => window.removeEventListener('keydown', onKeyDown, { capture: true });
  }, []);
}
