import { isEmail } from '@shared/schemas/fields';

export interface Account {
  /** True if a new account is to be created in the cloud, false if the owner signs in to an existing one. */
  isRegister: boolean;
  name: string;
  email: string;
  password: string;
  confirmPassword: string;
}

/** False while one of the two texts is empty, so that no error is shown too early. */
export const differ = (first: string, second: string): boolean => first !== '' && second !== '' && first !== second;

export function findAccountProblem({ isRegister, name, email, password, confirmPassword }: Account) {
  if (isRegister && !(name && email && password && confirmPassword)) return 'Preencha todos os campos da conta';
  if (!email || !password) return 'Preencha e-mail e senha';
  // The sign-in page refuses an invalid e-mail, so the owner couldn't sign in later.
  if (!isEmail(email)) return 'Confira o e-mail da conta';
  if (password.length < 6) return 'A senha deve conter no mínimo 6 caracteres';
  if (isRegister && password !== confirmPassword) return 'As senhas não conferem';
  return undefined;
}

export function findPinProblem(pin: string, confirmation: string) {
  if (!pin || !confirmation) return 'Preencha os campos de PIN';
  if (pin.length < 6) return 'O PIN deve conter no mínimo 6 números';
  if (pin !== confirmation) return 'Os PINs não conferem';
  return undefined;
}
