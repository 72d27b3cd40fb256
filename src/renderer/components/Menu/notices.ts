import { toast } from '@renderer/ui';

export const showSuccess = (text: string) => toast.success(text, { id: 'menu' });
export const showError = (text: string) => toast.error(text);
