/*
 * Connects the financial channels to the financial service. Each handler runs its service call
 * inside `attempt`, so a failure comes back as an answer with `success: false` instead of a
 * rejected request. Registration must run once before the channels can be used.
 */
import { IpcChannel } from '@shared/types/ipc.types';

import { financialService } from '../services/financial.service';
import { attempt } from './attempt';
import { handle } from './register';

export function registerFinancialHandlers(): void {
  handle(IpcChannel.FINANCIAL_GET_RECORDS, (_event, request) =>
    attempt('Financial', 'Erro ao buscar registros', () => financialService.getEntries(request)),
  );
  // The list is wrapped in an object under `items`, so the answer has named fields; the categories
  // below are wrapped in the same way.
  handle(IpcChannel.FINANCIAL_GET_RECORD_ITEMS, (_event, { recordId }) =>
    attempt('Financial', 'Erro ao buscar itens do registro', () => ({
      items: financialService.getRecordItems(recordId),
    })),
  );
  handle(IpcChannel.FINANCIAL_GET_CATEGORIES, () =>
    attempt('Financial', 'Erro ao buscar categorias', () => ({ categories: financialService.listCategories() })),
  );
  handle(IpcChannel.FINANCIAL_UPSERT_RECORD, (_event, record) =>
    attempt('Financial', 'Erro ao salvar registro', () => financialService.upsertRecord(record)),
  );
  // Deleting takes an object and passes on just its `id`, while the two upserts hand the whole
  // request to the service.
  handle(IpcChannel.FINANCIAL_DELETE_RECORD, (_event, { id }) =>
    attempt('Financial', 'Erro ao deletar registro', () => financialService.deleteRecord(id)),
  );
  handle(IpcChannel.FINANCIAL_UPSERT_CATEGORY, (_event, category) =>
    attempt('Financial', 'Erro ao salvar categoria', () => financialService.upsertCategory(category)),
  );
  handle(IpcChannel.FINANCIAL_DELETE_CATEGORY, (_event, { id }) =>
    attempt('Financial', 'Erro ao deletar categoria', () => financialService.deleteCategory(id)),
  );
  // `'window'` refuses this request from other devices, because the exported page is saved and opened on this computer.
  handle(
    IpcChannel.FINANCIAL_EXPORT_DRE,
    (_event, statement) =>
      attempt('Financial', 'Erro ao exportar DRE', () => financialService.exportStatement(statement)),
    'window',
  );
}
