import { toast } from '@renderer/ui';

export const say = (text: string) => toast.success(text, { id: 'menu' });
export const complain = (text: string) => toast.error(text);
