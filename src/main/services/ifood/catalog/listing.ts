import type { ListedCategory } from '../../marketplaces/catalogue/listed-menu';
import { linkCode } from '../../menu/external-code';
import { fetchCatalogWithItems, type IFoodItem } from './client';

/** iFood's menu, as every marketplace's is read here. */
export async function readListedMenu(): Promise<ListedCategory[]> {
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
