import { steadyNow } from '@main/utils/clock';

/**
 * How long a marketplace's menu stays in the cache. This is short, because staff may pause a dish on the marketplace's
 * own page at any time. If ZarnFood then sent the dish with the status from an old menu, the dish would be on sale
 * again.
 */
const LASTS_MS = 5000;

/**
 * A marketplace's menu, shared by changes that are sent one after another. It is read again only when it may be
 * outdated.
 */
export class MenuCache<Menu> {
  private readonly fetch: () => Promise<Menu>;
  private menu: Promise<Menu> | undefined;
  /** When the marketplace answered. Infinity during the request, so that it isn't sent a second time. */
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

  /** The menu as it was last read, even if it is outdated. Undefined before the first `read()` and after `forget()`. */
  get latest(): Promise<Menu> | undefined {
    return this.menu;
  }

  forget(): void {
    this.menu = undefined;
  }
}
