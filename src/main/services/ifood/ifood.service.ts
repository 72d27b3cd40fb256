import { Refusal } from '@main/utils/errors';
import type { Outcome } from '@shared/types/outcome';
import type { Product } from '@shared/types/records';
import type { OrderStatus } from '@shared/types/values';

import { menuService } from '../menu.service';
import { type ExternalCode, parseExternalCode } from '../menu/external-code';
import { connectOutlet } from '../outlets';

/** No store is paired yet: there is nothing to poll and nobody to tell. */
class IFoodService {
  autoStart(): Promise<void> {
    return Promise.resolve();
  }

  /** Switches a category here first, then at iFood, whose answer is waited for. */
  async updateCategoryStatus(change: { categoryId: number; active: boolean }): Promise<void> {
    menuService.updateCategoryStatus(change, 'ifood');
    throwIfFailed(await this.pushCategoryStatus(change.categoryId, change.active));
  }

  async adjustProductsStatus(change: { productIds: number[]; active: boolean }): Promise<void> {
    const changed = menuService.adjustProductsStatus(change, 'ifood');
    throwIfFailed(await this.pushItemsStatus(linkedItems(changed), change.active));
  }

  updateOrderStatus(_externalId: string, _status: OrderStatus): Promise<void> {
    return Promise.resolve();
  }

  /** Publishes a product again, with `full` whole and with its options. */
  updateProductBg(_productId: number, _full: boolean): Promise<void> {
    return Promise.resolve();
  }

  /** Puts a category and its products on sale or takes them off. */
  pushCategoryStatus(_categoryId: number, _active: boolean): Promise<Outcome> {
    return Promise.resolve({ success: true });
  }

  /** The same for single items, which may be gone from the menu here already. */
  pushItemsStatus(items: ExternalCode[], _active: boolean): Promise<Outcome> {
    return Promise.resolve(
      items.length === 0 ? { success: true } : { success: false, error: 'Integração iFood não configurada.' },
    );
  }
}

const linkedItems = (sold: Product[]): ExternalCode[] =>
  sold.map(({ externalCode }) => parseExternalCode(externalCode)).filter(({ itemId }) => itemId);

function throwIfFailed(outcome: Outcome): void {
  if (!outcome.success) throw new Refusal(outcome.error);
}

export const ifoodService = new IFoodService();

connectOutlet('ifood', {
  pushStatus: ({ externalId }, status) => ifoodService.updateOrderStatus(externalId!, status),
  optionsChanged: ({ productId }) => ifoodService.updateProductBg(productId, true),
  productsDeleted: (products) => ifoodService.pushItemsStatus(linkedItems(products), false),
});
