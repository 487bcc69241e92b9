import { useState } from 'react';
import { TextInput } from '../../kit/kit.ts';

export interface SizeScaleProps {
  id: string;
  sizes: string[] | undefined;
  onChange: (sizes: string[]) => void;
}

/** A list as one line of text. What is typed stays as it is: "sm, " is on its way to a second size. */
export function SizeScale({ id, sizes = [], onChange }: SizeScaleProps) {
  const [typed, setTyped] = useState<string | null>(null);
  const joined = sizes.join(', ');
  const isCurrent = typed !== null && sizesIn(typed).join(', ') === joined;
  return (
    <TextInput
      id={id}
      size="small"
      placeholder="sm, md, lg"
      value={isCurrent ? typed : joined}
      onChange={(event) => {
        setTyped(event.currentTarget.value);
        onChange(sizesIn(event.currentTarget.value));
      }}
      onBlur={() => setTyped(null)}
    />
  );
}

function sizesIn(text: string): string[] {
  return text
    .split(',')
    .map((size) => size.trim())
    .filter(Boolean);
}
