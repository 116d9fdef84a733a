/*
 * A text field that keeps its own text and reports it to the caller, who can neither set nor clear
 * it from outside.
 */
import { type ChangeEvent, useState } from 'react';
import { classNames } from '../class-names';
import { Input, type InputProps } from './Input';

export interface SearchInputProps extends Omit<InputProps, 'value' | 'onChange'> {
  /** Called with the whole text after each change. */
  onSearch: (text: string) => void;
}

export function SearchInput({ onSearch, className, ...rest }: SearchInputProps) {
  const [text, setText] = useState('');
  const search = (event: ChangeEvent<HTMLInputElement>) => {
    setText(event.target.value);
    onSearch(event.target.value);
  };
  // Value and handler stand after the caller's props, so that nothing among those can detach the
  // field from its state.
  return <Input {...rest} className={classNames('input-search', className)} value={text} onChange={search} />;
}
