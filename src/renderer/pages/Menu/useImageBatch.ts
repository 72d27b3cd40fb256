/*
 * Generates product pictures with AI, one after another, after staff have confirmed the estimated
 * cost. Finished pictures go into the store of unsaved quick edits, not straight to the database,
 * so they last only once staff save them. The page reads the progress while a run is going on, and
 * it is null otherwise.
 */
import { formatCurrency, orThrow, useIpc } from '@renderer/lib';
import { useConfirmStore } from '@renderer/stores/confirm-store';
import { toast } from '@renderer/ui';
import { IpcChannel } from '@shared/types/ipc.types';
import type { Product } from '@shared/types/records';
import { useState } from 'react';

import { showError, showSuccess } from '../../components/Menu/notices';
import { useQuickEditStore } from './quick-edits';
import type { Selection } from './useSelection';

/** What the AI charges for one picture, in reais. */
const PRICE_OF_AN_IMAGE = 0.25;

/**
 * `generate` lets the AI make new pictures for the selected products, even for those that have one. If none are
 * selected, all listed products without a picture get one.
 */
export function useImageBatch(listed: readonly Product[], selection: Selection) {
  const { invoke } = useIpc();
  const confirm = useConfirmStore((store) => store.confirm);
  const [progress, setProgress] = useState<{ current: number; total: number } | null>(null);

  async function generateImage({ name, description }: Product): Promise<string> {
    // Leaves the description out when it is empty, so the request carries just the name.
    const subject = description ? { name, description } : { name };
    return (await orThrow(invoke(IpcChannel.MENU_GENERATE_PRODUCT_IMAGE, subject))).imagePath;
  }

  async function generate() {
    // Reads the store at the moment of the click, which gives the current edits without
    // subscribing to them.
    const { pendingChanges, setProductField } = useQuickEditStore.getState();
    const isSelection = selection.ids.length > 0;
    // An unsaved picture counts before the stored one. A product whose picture was cleared in an
    // unsaved edit has an empty path there, so it counts as having none.
    const products = isSelection
      ? selection.listedProducts
      : listed.filter(({ id, imagePath }) => !(pendingChanges.get(id)?.imagePath ?? imagePath));
    const total = products.length;
    if (total === 0) {
      return toast.info(
        isSelection
          ? 'Nenhum dos produtos selecionados é válido para geração.'
          : 'Todos os produtos nesta categoria já possuem imagens cadastradas ou editadas!',
      );
    }
    const which = isSelection ? 'produto(s) selecionado(s)?' : 'produto(s) desta categoria que não possuem foto?';
    // Eight products, for example, come to 8 × 0.25 = 2 reais.
    const cost = formatCurrency(total * PRICE_OF_AN_IMAGE);
    const confirmed = await confirm({
      title: 'Confirmar Geração de Imagens com IA',
      description: `Deseja gerar imagens com IA para os ${total} ${which}\nCusto estimado: ${cost} (${formatCurrency(PRICE_OF_AN_IMAGE)} por imagem).`,
      confirmText: 'Gerar Imagens',
      cancelText: 'Cancelar',
      variant: 'primary',
    });
    if (!confirmed) return;

    let made = 0;
    for (const [index, product] of products.entries()) {
      setProgress({ current: index + 1, total });
      try {
        // Stored right after each picture, so a later failure doesn't lose the earlier ones. An
        // error skips just this product.
        setProductField(product.id, 'imagePath', await generateImage(product));
        made++;
      } catch (error) {
        console.error(`Imagem de "${product.name}":`, error);
      }
    }
    setProgress(null);
    if (made > 0) {
      showSuccess(`${made} imagem(ns) gerada(s) com sucesso! Clique em "Salvar" no topo da lista para persistir.`);
      // If no picture was made, the selection stays for another attempt.
      if (isSelection) selection.clear();
    }
    // With 3 of 5 made, both notices appear: one for the 3 and one for the 2 that failed.
    if (made < total) showError(`Falha ao gerar imagem para ${total - made} produto(s).`);
  }

  return { progress, generate };
}
