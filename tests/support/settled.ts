/**
 * For a locator's `filter`. A button that has just moved under the pointer ignores presses for a moment (see
 * `markAsMoved`): this waits until that is over.
 */
export const isSettled = (control: Element): boolean =>
  [...document.querySelectorAll<HTMLElement>('[data-moved-at]')].every(
    (place) => !place.contains(control) || performance.now() - Number(place.dataset.movedAt) > 700,
  );
