/** How long presses on a moved element are ignored, because the user may have aimed at something else. */
const SETTLING_MS = 700;

/** A tap can only be the second of a double tap if it follows the last one within this time and distance. */
const DOUBLE_TAP = { ms: 500, pixels: 50 };

/** Call this when an element has moved, appeared or changed what it does. It then ignores presses for a moment. */
export function markAsMoved(element: HTMLElement | null): void {
  if (element) element.dataset.movedAt = String(performance.now());
}

const isSettling = (control: Element): boolean =>
  [...document.querySelectorAll<HTMLElement>('[data-moved-at]')].some(
    (place) => place.contains(control) && performance.now() - Number(place.dataset.movedAt) < SETTLING_MS,
  );

export function stopStrayPresses(): void {
  /** The last control that was clicked, and its name and place at that time. Ignored clicks don't count. */
  let pressed: { control: Element; name: string | null; place: DOMRect } | undefined;
  /** Ignored clicks count here, so that all further quick taps in the same place are ignored, too. */
  let lastClick: MouseEvent | undefined;
  let isMouse = true;
  /**
   * True for the second and each further click of a double click. For taps, the browser's own count is useless: iPhones
   * count each tap as the first, and Android phones count quick taps on two neighbouring keys as a double tap.
   */
  const repeats = (event: MouseEvent) => {
    if (isMouse) return event.detail > 1;
    if (!pressed || !lastClick || event.timeStamp - lastClick.timeStamp > DOUBLE_TAP.ms) return false;
    const { clientX: x, clientY: y } = event;
    const { left, right, top, bottom } = pressed.place;
    const isInPlace = x >= left && x <= right && y >= top && y <= bottom;
    return isInPlace && Math.hypot(x - lastClick.clientX, y - lastClick.clientY) < DOUBLE_TAP.pixels;
  };
  /** Only set from a `mousedown` to its click. So the click that a label then passes on to its input isn't ignored. */
  let isRepeated = false;
  const check = (event: MouseEvent) => {
    if (event.detail === 0) return; // a click by keyboard, which is always intended
    if (event.type === 'mousedown') isRepeated = repeats(event);
    const target = event.target as Element;
    const control = target.closest('button, a, label, tr') ?? target;
    const name = control.ariaLabel ?? control.textContent;
    // The second click of a double click is ignored if the first has replaced or renamed the control.
    const isStraySecond = isRepeated && !(control === pressed?.control && name === pressed.name);
    if (event.type === 'click') {
      lastClick = event;
      if (!isStraySecond) pressed = { control, name, place: control.getBoundingClientRect() };
      isRepeated = false;
    }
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
  addEventListener('pointerdown', ({ pointerType }) => (isMouse = pointerType === 'mouse'), { capture: true });
  // Without this, the second press of a double click would take the focus from a dialog that just opened.
  addEventListener('mousedown', check, { capture: true });
  addEventListener('click', check, { capture: true });
}
