import { useEffect, useState, type ComponentProps } from 'react';

import { ShownInput } from '~/ui/shown-text';
import { takeOffStyleLayers } from '~/workspace/look/style-layers';

interface SecretInputProps extends Omit<ComponentProps<typeof ShownInput>, 'type' | 'onChange'> {
  readonly onType: (text: string) => void;
}

/** A field for a password. While it is used or holds something, the vault's style sheets are off the page. */
export function SecretInput({ onType, ...input }: SecretInputProps) {
  const [isHere, setIsHere] = useState(false);
  const hasSecret = isHere || input.text !== '';
  useEffect(() => (hasSecret ? takeOffStyleLayers() : undefined), [hasSecret]);
  return (
    <ShownInput
      {...input}
      className="vk-input"
      type="password"
      onFocus={() => setIsHere(true)}
      onBlur={() => setIsHere(false)}
      onChange={({ currentTarget }) => onType(currentTarget.value)}
    />
  );
}
