import type { KeyInput, Page } from 'puppeteer-core';

import { isSettled } from './settled';

/**
 * Returns what staff do and see on a page. The page is given as a function, because a test file only opens its page in
 * `beforeAll`.
 */
export function actionsOn(page: () => Page) {
  const element = (name: string, role?: string) =>
    page().locator(`::-p-aria([name="${name}"]${role ? `[role="${role}"]` : ''})`);

  async function pressKeys(...keys: KeyInput[]): Promise<void> {
    for (const key of keys) await page().keyboard.press(key);
  }

  return {
    /** Finds a control, dialog or other element by the name that screen readers tell. */
    element,
    field: (name: string) => element(name, 'textbox'),
    /** Clicks on a control as soon as it reacts to clicks. */
    press: (name: string, role = 'button') => element(name, role).filter(isSettled).click(),
    /** Waits until the page shows this text. Money on the page has a non-breaking space after "R$". */
    see: (text: string) =>
      page()
        .locator(`::-p-text(${text.replace('R$ ', 'R$\u00a0')})`)
        .wait(),
    seeToast: (text: string) => page().locator(`[data-sonner-toast] ::-p-text(${text})`).wait(),
    /** Opens a route of the program, such as "/kitchen". */
    open: (route: string) => page().evaluate((hash) => void (location.hash = hash), route),
    pressKeys,
    async pressWithControl(key: KeyInput): Promise<void> {
      await page().keyboard.down('Control');
      await pressKeys(key);
      await page().keyboard.up('Control');
    },
  };
}
