/**
 * True if the control reacts to presses. A button that has just moved under the pointer ignores them for a moment (see
 * `markAsMoved`). As a locator's `filter`, this function makes a test wait until the moment is over.
 */
export const isSettled = (control: Element): boolean =>
  [...document.querySelectorAll<HTMLElement>('[data-moved-at]')].every(
    (place) => !place.contains(control) || performance.now() - Number(place.dataset.movedAt) > 700,
  );
