import type { FinalizeSaleRequest } from '@shared/channels/pos';

/**
 * Marks each sale, so that the same one sent again after a lost answer is recorded once. A cart that was changed in
 * between is another sale.
 */
export function markRequests(): (request: FinalizeSaleRequest) => FinalizeSaleRequest {
  let content = '';
  let requestId = '';
  return (request) => {
    const current = JSON.stringify(request);
    if (current !== content) {
      content = current;
      requestId = newId();
    }
    return { ...request, order: { ...request.order, requestId } };
  };
}

/** `crypto.randomUUID` is missing where the page comes over the restaurant's network. */
const newId = () => crypto.getRandomValues(new BigUint64Array(2)).join('-');
