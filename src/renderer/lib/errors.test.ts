import { expect, test } from 'vitest';

import { errorText } from './errors';

test('an error is shown without what the shell puts before it', () => {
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
