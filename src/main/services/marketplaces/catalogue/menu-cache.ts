import { steadyNow } from '@main/utils/clock';

/** Meanwhile somebody may pause a dish there, or give it an offer: what was read before would undo it. */
const LASTS_MS = 5000;

/** A marketplace's menu, for changes that are sent one after another: it is read anew only where what is known may be over. */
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

  /** As it was read last, if it was. */
  get latest(): Promise<Menu> | undefined {
    return this.menu;
  }

  forget(): void {
    this.menu = undefined;
  }
}
