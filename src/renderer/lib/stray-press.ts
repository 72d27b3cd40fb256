/** For so long a press may still be meant for what was there before. */
const SETTLING_MS = 700;

/** To be called for what takes the place of something else, or means something else from now on. */
export function markAsMoved(element: HTMLElement | null): void {
  if (element) element.dataset.movedAt = String(performance.now());
}

const isSettling = (control: Element): boolean =>
  [...document.querySelectorAll<HTMLElement>('[data-moved-at]')].some(
    (place) => place.contains(control) && performance.now() - Number(place.dataset.movedAt) < SETTLING_MS,
  );

/**
 * A press does nothing where it wasn't meant for what it falls on: on a card that has only just slid under the finger,
 * or on a button that has become the next step. Whoever presses everything twice means one thing, too: the second press
 * may fall on what came in the place of the first, as "Cancelar" does in that of "Edição Rápida", or on what a dialog
 * uncovered as it closed: another dish, another order.
 */
export function stopStrayPresses(): void {
  let last: { control: Element; name: string | null } | undefined;
  const check = (event: MouseEvent) => {
    // A key means the control that has the focus. The press that a label passes on counts as none, too.
    if (event.detail === 0) return;
    const target = event.target as Element;
    const control = target.closest('button, a, label, tr') ?? target;
    const name = control.ariaLabel ?? control.textContent;
    const isSecond = event.detail > 1 && !(control === last?.control && name === last.name);
    // One that was too early counts, too: whoever tries again on the same button means it.
    if (event.type === 'click' && !isSecond) last = { control, name };
    if (!isSecond && (event.type === 'mousedown' || !isSettling(target))) return;
    event.preventDefault();
    event.stopPropagation();
  };
  // A key that is held down presses once, not also what comes next.
  const checkKey = (event: KeyboardEvent) => {
    if (event.key !== 'Enter' || !event.repeat || event.target instanceof HTMLTextAreaElement) return;
    event.preventDefault();
    event.stopPropagation();
  };
  addEventListener('keydown', checkKey, { capture: true });
  // The cursor stays in the first field of a dialog that has just opened.
  addEventListener('mousedown', check, { capture: true });
  addEventListener('click', check, { capture: true });
}
