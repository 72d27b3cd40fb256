import { toast as notices } from '@renderer/ui/toast';
import { toast } from 'sonner';
import { expect, test, vi } from 'vitest';

import { errorText, rethrowWithPrefix, orReason, orThrow, orToast } from './errors';

test('errorText returns a Portuguese message for the user, or the fallback if the error contains none', () => {
  expect(errorText(new Error("Error invoking remote method 'auth:login': Error: Senha incorreta"))).toBe(
    'Senha incorreta',
  );
  expect(errorText(Object.assign(new Error('Order not found'), { code: 'order_not_found' }))).toBe(
    'O pedido não existe mais.',
  );
  for (const nothingForPeople of [undefined, new TypeError('x is undefined')]) {
    expect(errorText(nothingForPeople, 'Tente de novo')).toBe('Tente de novo');
  }
});

test('after a successful save, the messages about an earlier failed save and invalid input disappear, but a printing error stays', async () => {
  vi.stubGlobal('requestAnimationFrame', () => 0);
  const refused = { success: false, error: 'Sem conexão' } as const;
  await orToast(Promise.resolve(refused), 'Erro ao imprimir');
  notices.invalid('Informe o nome');
  await orToast(Promise.resolve(refused), 'Erro ao salvar');
  await orToast(Promise.resolve({ success: true }), 'Erro ao salvar');
  expect(toast.getToasts()).toMatchObject([{ title: 'Erro ao imprimir: Sem conexão' }]);
});

test('an error keeps its code "refused" when a text is added in front of its message', async () => {
  const logged = vi.spyOn(console, 'error').mockReturnValue();
  const refused = Promise.resolve({ success: false, error: 'Há estoque registrado.' } as const);
  await orReason(orThrow(refused).catch(rethrowWithPrefix('Erro ao excluir.')), 'Erro ao excluir.');
  expect(toast.getToasts().at(-1)).toMatchObject({ title: 'Erro ao excluir. Há estoque registrado.' });
  expect(logged.mock.calls[0]).toContainEqual(expect.objectContaining({ code: 'refused' }));
});
