import { transaction } from '@main/db';
import { Refusal } from '@main/utils/errors';

import { loggerService } from '../../logger.service';
import { enqueueImported } from '../../sync/sync-queue';
import { exchangeMenu } from './exchange';
import { setFormerPricesToCurrent, addFormerPrices } from './former-prices';
import { fetchPictures, type ImportedCounts, importMenu } from './import';
import type { ListedCategory, Marketplace } from './listed-menu';

interface DownloadOptions {
  from: Marketplace;
  /** True if the marketplace's menu replaces ZarnFood's. False if it is merged into ZarnFood's. */
  replace: boolean;
  readMenu: () => Promise<ListedCategory[]>;
}

/** Downloads a marketplace's menu and saves it in ZarnFood's. Returns how many categories and products are new. */
export function downloadMenu({ readMenu, ...options }: DownloadOptions): Promise<ImportedCounts> {
  const { from, replace } = options;
  return exchangeMenu(from.provider, async (report) => {
    report({ step: `Baixando o cardápio do ${from.name}...` });
    const menu = await readMenu();
    if (replace && !menu.some((category) => category.products.length > 0)) {
      throw new Refusal(`O cardápio do ${from.name} está vazio. O cardápio do ZarnFood não foi apagado.`);
    }
    report({ step: `Baixando as fotos do ${from.name}...` });
    const pictures = await fetchPictures(menu, options);
    const counts = transaction(() => {
      const imported = importMenu(menu, { ...options, pictures });
      enqueueImported(from.platform);
      if (replace) setFormerPricesToCurrent(from);
      else addFormerPrices(from.platform);
      return imported;
    });
    loggerService.info(
      'Marketplaces',
      `${from.name}: ${counts.importedCategories} categorias e ${counts.importedProducts} produtos importados`,
    );
    return counts;
  });
}
