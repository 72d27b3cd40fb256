import { isEmail } from '@shared/schemas/fields';

export interface Account {
  /** Whether it is new to the cloud, or one that its owner signs in to. */
  isRegister: boolean;
  name: string;
  email: string;
  password: string;
  confirmPassword: string;
}

/** Both are there, and not the same. */
export const differ = (first: string, second: string): boolean => first !== '' && second !== '' && first !== second;

/** What the account still lacks; undefined when it is complete. */
export function findAccountProblem({ isRegister, name, email, password, confirmPassword }: Account) {
  if (isRegister && !(name && email && password && confirmPassword)) return 'Preencha todos os campos da conta';
  if (!email || !password) return 'Preencha e-mail e senha';
  // The sign-in page takes nothing else for an e-mail: its owner would be locked out.
  if (!isEmail(email)) return 'Confira o e-mail da conta';
  if (password.length < 6) return 'A senha deve conter no mínimo 6 caracteres';
  if (isRegister && password !== confirmPassword) return 'As senhas não conferem';
  return undefined;
}

/** What the PIN still lacks; undefined when it is complete. */
export function findPinProblem(pin: string, confirmation: string) {
  if (!pin || !confirmation) return 'Preencha os campos de PIN';
  if (pin.length < 6) return 'O PIN deve conter no mínimo 6 números';
  if (pin !== confirmation) return 'Os PINs não conferem';
  return undefined;
}
