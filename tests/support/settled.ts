/** For a locator's `filter`: a press on what has only just come into its place does nothing. */
export const isSettled = (control: Element): boolean =>
  [...document.querySelectorAll<HTMLElement>('[data-moved-at]')].every(
    (place) => !place.contains(control) || performance.now() - Number(place.dataset.movedAt) > 700,
  );
