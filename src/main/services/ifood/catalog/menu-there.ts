import { steadyNow } from '@main/utils/clock';

import { fetchCatalogWithItems, type IFoodCategory, type IFoodItem } from './client';

/** Meanwhile somebody may pause a dish there, or give it an offer: what was read before would undo it. */
const LASTS_MS = 5000;

/** iFood's menu, for changes that are sent one after another: it is read anew only where what is known may be over. */
export class MenuThere {
  private menu: IFoodCategory[] = [];
  private readAt = -Infinity;
  /** Items that we have changed since. */
  private readonly changed = new Set<string>();

  async read(): Promise<IFoodCategory[]> {
    if (steadyNow() - this.readAt > LASTS_MS) {
      this.menu = await fetchCatalogWithItems();
      this.readAt = steadyNow();
      this.changed.clear();
    }
    return this.menu;
  }

  async find(itemId: string): Promise<IFoodItem | undefined> {
    if (this.changed.has(itemId)) this.forget();
    return (await this.read()).flatMap(({ items }) => items).find(({ id }) => id === itemId);
  }

  noteChange(itemId: string): void {
    this.changed.add(itemId);
  }

  forget(): void {
    this.readAt = -Infinity;
  }
}
