/** For the `ref` of a field that is opened to be typed into. */
export const takeFocus = (field: HTMLElement | null): void => field?.focus();
