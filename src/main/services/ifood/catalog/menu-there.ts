import { MenuThere } from '../../marketplaces/catalogue/menu-there';
import { fetchCatalogWithItems, type IFoodCategory, type IFoodItem } from './client';

export class IfoodMenuThere extends MenuThere<IFoodCategory[]> {
  /** Items that we have changed since it was read. */
  private readonly changed = new Set<string>();

  constructor() {
    super(() => {
      this.changed.clear();
      return fetchCatalogWithItems();
    });
  }

  async find(itemId: string): Promise<IFoodItem | undefined> {
    if (this.changed.has(itemId)) this.forget();
    return (await this.read()).flatMap(({ items }) => items).find(({ id }) => id === itemId);
  }

  noteChange(itemId: string): void {
    this.changed.add(itemId);
  }
}
