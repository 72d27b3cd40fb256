import { Refusal } from '@main/utils/errors';
import type { Outcome } from '@shared/types/outcome';
import type { Product } from '@shared/types/records';

import { menuService } from '../../menu.service';
import { type ExternalCode, parseExternalCode } from '../../menu/external-code';

/** The menu at iFood. Nothing goes there yet. */
export class IFoodCatalogService {
  /** Switches a category here first, then at iFood, whose answer is waited for. */
  async updateCategoryStatus(change: { categoryId: number; active: boolean }): Promise<void> {
    menuService.updateCategoryStatus(change, 'ifood');
    throwIfFailed(await this.pushCategoryStatus(change.categoryId, change.active));
  }

  async adjustProductsStatus(change: { productIds: number[]; active: boolean }): Promise<void> {
    const changed = menuService.adjustProductsStatus(change, 'ifood');
    throwIfFailed(await this.pushItemsStatus(linkedItems(changed), change.active));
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

export const linkedItems = (sold: Product[]): ExternalCode[] =>
  sold.map(({ externalCode }) => parseExternalCode(externalCode)).filter(({ itemId }) => itemId);

function throwIfFailed(outcome: Outcome): void {
  if (!outcome.success) throw new Refusal(outcome.error);
}
