export { useAuthStore } from '../stores/auth-store';
export { cn, joinClasses } from './cn';
export { isDesktop } from './desktop';
export { errorText, rethrowWithPrefix, orReason, orThrow, orToast } from './errors';
export {
  formatCurrency,
  formatDate,
  formatDateTime,
  formatPhone,
  formatQuantity,
  formatShortDate,
  formatTime,
  orderPaymentLabel,
  parseCurrencyInput,
  parseDbDate,
  PAYMENT_METHOD_LABELS,
  paymentMethodLabel,
} from './format';
export { resolveImageUrl } from './image-url';
export { ipcClient, useIpc } from './ipc';
export { makeSupportModeKey, useSupportModeStore } from '../stores/support-mode-store';
export { useDarkTheme } from './useDarkTheme';
export { type RequestState, useLoad, useRequest } from './useRequest';
