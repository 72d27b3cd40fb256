import { transaction } from '@main/db';

import { downloadMenu } from '../../marketplaces/catalogue/download';
import type { ImportedCounts } from '../../marketplaces/catalogue/import';
import type { ListedCategory } from '../../marketplaces/catalogue/listed-menu';
import { IFOOD } from '../../marketplaces/catalogue/marketplaces';
import { recognise, recogniseRestored } from '../../marketplaces/catalogue/recognise';
import { linkCode } from '../../menu/external-code';
import { fetchCatalogWithItems, type IFoodItem } from './client';

/** Brings iFood's menu here. With `wipeLocal` it takes the place of ours. */
export const downloadCatalogFromIfood = ({ wipeLocal }: { wipeLocal?: boolean } = {}): Promise<ImportedCounts> =>
  downloadMenu({ from: IFOOD, replace: wipeLocal === true, readMenu: readListedMenu });

/** Ties the menu here to iFood's again. There, only a price changes that somebody has set here for iFood. */
export async function autoMatchCatalog(): Promise<{ matchedCount: number }> {
  const menu = await readListedMenu();
  const { matchedCount } = transaction(() => recognise(IFOOD, menu));
  return { matchedCount };
}

export const recogniseIfoodMenu = (): Promise<void> => recogniseRestored(IFOOD, readListedMenu);

async function readListedMenu(): Promise<ListedCategory[]> {
  const menu = await fetchCatalogWithItems();
  return menu.map(({ id, name, status, items }) => ({
    name,
    isActive: status === 'AVAILABLE',
    ifoodCategoryId: id,
    products: items.map(readProduct),
  }));
}

const readProduct = (item: IFoodItem): ListedCategory['products'][number] => ({
  ...readOption(item),
  tie: item.id,
  price: item.price?.value ?? item.price?.originalValue ?? null,
  // A dish without a text goes by its name there.
  description: item.description === item.name ? null : item.description,
  externalCode: linkCode({
    itemId: item.id,
    externalCode: item.externalCode ?? '',
    productId: item.productId ?? undefined,
  }),
  groups: item.optionGroups.map((group) => ({ ...group, options: group.options.map(readOption) })),
});

const readOption = ({
  name,
  price,
  status,
  imagePath,
}: Pick<IFoodItem, 'name' | 'price' | 'status' | 'imagePath'>) => ({
  name,
  price: price?.value ?? null,
  isAvailable: status === 'AVAILABLE',
  picture: imagePath,
});
