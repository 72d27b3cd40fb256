import { steadyNow } from '@main/utils/clock';

/**
 * How long a menu is used after it was read. Staff may pause or discount a dish at the marketplace at any time, and a
 * dish that is sent as an older menu had it would undo that.
 */
const LASTS_MS = 5000;

/**
 * A marketplace's menu, shared by changes that are sent one after another. It is read again only when it may be
 * outdated.
 */
export class MenuCache<Menu> {
  private readonly fetch: () => Promise<Menu>;
  private menu: Promise<Menu> | undefined;
  /** When the marketplace answered. Infinity while the request is under way: whoever asks then waits for its answer. */
  private answeredAt = 0;

  constructor(fetch: () => Promise<Menu>) {
    this.fetch = fetch;
  }

  read(): Promise<Menu> {
    if (!this.menu || steadyNow() - this.answeredAt > LASTS_MS) {
      this.answeredAt = Infinity;
      const menu = this.fetch().finally(() => {
        if (this.menu === menu) this.answeredAt = steadyNow();
      });
      this.menu = menu;
      menu.catch(() => this.menu === menu && this.forget());
    }
    return this.menu;
  }

  /** The menu as it was last read, however old. Undefined if there is none to use. */
  get latest(): Promise<Menu> | undefined {
    return this.menu;
  }

  forget(): void {
    this.menu = undefined;
  }
}
