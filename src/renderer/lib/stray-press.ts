/**
 * After an element has moved, presses on it are ignored for this many milliseconds. The user may have aimed at the
 * element that was in this place before.
 */
const SETTLING_MS = 700;

/**
 * Makes an element ignore presses for a moment. Call this when the element has just moved or appeared, or when pressing
 * it now does something else.
 */
export function markAsMoved(element: HTMLElement | null): void {
  if (element) element.dataset.movedAt = String(performance.now());
}

const isSettling = (control: Element): boolean =>
  [...document.querySelectorAll<HTMLElement>('[data-moved-at]')].some(
    (place) => place.contains(control) && performance.now() - Number(place.dataset.movedAt) < SETTLING_MS,
  );

/**
 * Ignores presses that were meant for something else:
 * - on an element that has just moved under the finger (see `markAsMoved`),
 * - the second click of a double click, if the first click has changed what is there: it has replaced the button,
 *   changed its label, or closed a dialog that covered another button.
 */
export function stopStrayPresses(): void {
  let last: { control: Element; name: string | null } | undefined;
  const check = (event: MouseEvent) => {
    // `detail` is 0 for clicks by keyboard, and for the click that a label passes on to its input. Both are intended.
    if (event.detail === 0) return;
    const target = event.target as Element;
    const control = target.closest('button, a, label, tr') ?? target;
    const name = control.ariaLabel ?? control.textContent;
    const isStraySecond = event.detail > 1 && !(control === last?.control && name === last.name);
    // Store the clicked control even if the click is ignored below because the control has just moved. The user then
    // clicks it again, and that click must work.
    if (event.type === 'click' && !isStraySecond) last = { control, name };
    if (!isStraySecond && (event.type === 'mousedown' || !isSettling(target))) return;
    event.preventDefault();
    event.stopPropagation();
  };
  // Ignore the repeated events while Enter is held down. Otherwise the key would also press the next button that gets
  // the focus.
  const checkKey = (event: KeyboardEvent) => {
    if (event.key !== 'Enter' || !event.repeat || event.target instanceof HTMLTextAreaElement) return;
    event.preventDefault();
    event.stopPropagation();
  };
  addEventListener('keydown', checkKey, { capture: true });
  // Check `mousedown`, too, because it moves the focus. Otherwise the second press of a double click would take the
  // focus from a dialog that the first press has opened.
  addEventListener('mousedown', check, { capture: true });
  addEventListener('click', check, { capture: true });
}
