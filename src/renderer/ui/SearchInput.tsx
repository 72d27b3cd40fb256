import { Search, X } from 'lucide-react';

import { IconButton } from './IconButton';
import { TextInput, type TextInputProps } from './TextInput';

export interface SearchInputProps extends Omit<TextInputProps, 'type' | 'icon' | 'trailing'> {
  /** The name for screen readers, such as "Buscar produtos". It is also the default placeholder. */
  label: string;
}

export function SearchInput({ label, placeholder = label, value, onChange, ...rest }: SearchInputProps) {
  return (
    <TextInput
      {...rest}
      aria-label={label}
      placeholder={placeholder}
      value={value}
      onChange={onChange}
      icon={Search}
      autoComplete="off"
      trailing={value && <IconButton icon={X} label="Limpar busca" size="sm" onClick={() => onChange('')} />}
    />
  );
}
