import type { ListedCategory } from '../../marketplaces/catalogue/listed-menu';
import { linkCode } from '../../menu/external-code';
import type { IFoodItem } from './client';
import { IfoodMenuCache } from './menu-cache';

/** Returns iFood's menu, converted to the format that all marketplaces' menus share. */
export async function readListedMenu(menuCache = new IfoodMenuCache()): Promise<ListedCategory[]> {
  const menu = await menuCache.read();
  return menu.map(({ id, name, status, items }) => ({
    name,
    isActive: status === 'AVAILABLE',
    ifoodCategoryId: id,
    products: items.map(readProduct),
  }));
}

const readProduct = (item: IFoodItem): ListedCategory['products'][number] => ({
  ...readOption(item),
  price: item.price?.value ?? item.price?.originalValue ?? null,
  description: hasOwnDescription(item) ? item.description : null,
  externalCode: linkCode({
    itemId: item.id,
    externalCode: item.externalCode ?? '',
    productId: item.productId ?? undefined,
  }),
  groups: item.optionGroups.map((group) => ({ ...group, options: group.options.map(readOption) })),
});

const hasOwnDescription = ({ name, description }: IFoodItem): boolean => description !== name;

const readOption = ({
  id,
  name,
  price,
  status,
  imagePath,
}: Pick<IFoodItem, 'id' | 'name' | 'price' | 'status' | 'imagePath'>) => ({
  sourceId: id,
  name,
  price: price?.value ?? null,
  isAvailable: status === 'AVAILABLE',
  // iFood sends some photos as a path without a host. They can't be downloaded.
  picture: /^https?:/i.test(imagePath ?? '') ? imagePath : null,
});
