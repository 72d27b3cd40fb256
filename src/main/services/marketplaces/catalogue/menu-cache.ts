import { steadyNow } from '@main/utils/clock';

/**
 * How long a downloaded menu is reused. With an older menu, ZarnFood could put a dish back on sale that staff have just
 * paused at the marketplace.
 */
const LASTS_MS = 5000;

/** Caches a marketplace's menu for a few seconds, so that several changes in a row need only one download. */
export class MenuCache<Menu> {
  private readonly fetch: () => Promise<Menu>;
  private menu: Promise<Menu> | undefined;
  /** When the marketplace answered. Infinity while a request is running, so that `read()` doesn't start another one. */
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
