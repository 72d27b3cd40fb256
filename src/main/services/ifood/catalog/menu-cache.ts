import { MenuCache } from '../../marketplaces/catalogue/menu-cache';
import { parseExternalCode } from '../../menu/external-code';
import { fetchCatalogWithItems, type IFoodCategory, type IFoodItem } from './client';

export class IfoodMenuCache extends MenuCache<IFoodCategory[]> {
  /** Items that we have changed since it was read. */
  private readonly changed = new Set<string>();

  constructor() {
    super(() => {
      this.changed.clear();
      return fetchCatalogWithItems();
    });
  }

  /** By its product where it has become another item there. */
  async find(externalCode: string | null): Promise<(IFoodItem & { categoryId: string }) | undefined> {
    const { itemId, productId } = parseExternalCode(externalCode);
    if (this.changed.has(itemId)) this.forget();
    const menu = await this.read();
    const items = menu.flatMap(({ id: categoryId, items }) => items.map((item) => ({ ...item, categoryId })));
    return items.find(({ id }) => id === itemId) ?? items.find((item) => productId && item.productId === productId);
  }

  noteChange(itemId: string): void {
    this.changed.add(itemId);
  }
}
