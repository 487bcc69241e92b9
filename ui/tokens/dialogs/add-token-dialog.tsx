import { useState } from 'react';
import type { TokenLeaf } from '../../../common/tokens/token-tree.ts';
import { asMeant, findValueFault } from '../../../common/tokens/value-faults.ts';
import { Select, TextInput } from '../../kit/kit.ts';
import { faultText } from '../engine/token-check.ts';
import { DialogField } from './dialog-field.tsx';
import { FormDialog } from './form-dialog.tsx';

const TOKEN_TYPES = [
  'color',
  'dimension',
  'fontFamily',
  'fontWeight',
  'fontSize',
  'number',
  'duration',
  'shadow',
  'typography',
];

interface AddTokenDialogProps {
  /** Empty for a new one: the name is the whole path then. */
  category: string;
  /** The layer has no tokens yet, so nobody asked for a category. */
  isFirst: boolean;
  /** Why there can be no new token at a path; null when there can. */
  whyRefused: (path: string) => string | null;
  /** What the groups at a path say of their tokens. */
  typeAt: (path: string) => unknown;
  onAdd: (path: string, token: TokenLeaf) => void;
  onClose: () => void;
}

export function AddTokenDialog({ category, isFirst, whyRefused, typeAt, onAdd, onClose }: AddTokenDialogProps) {
  const [name, setName] = useState('');
  const [value, setValue] = useState('');
  const [type, setType] = useState('');
  const path = [category, name.trim()].filter(Boolean).join('.');
  const refusal = name.trim() ? whyRefused(path) : null;
  const kind = type || typeAt(path);
  const $value = asMeant(value.trim(), kind);
  const fault = value.trim() ? findValueFault($value, kind) : null;
  const canAdd = Boolean(name.trim() && value.trim()) && refusal === null && (!fault || fault.isKept === true);

  const add = () => {
    onAdd(path, { $value, ...(type && { $type: type }) });
    onClose();
  };

  return (
    <FormDialog
      title={category ? `Add token to ${category}` : isFirst ? 'Add token' : 'New category'}
      action="Add token"
      canSubmit={canAdd}
      onSubmit={add}
      onClose={onClose}
    >
      <DialogField label="Name" isWrong={refusal !== null} hint={refusal ?? nameHint(category, name.trim(), path)}>
        {(control) => (
          <TextInput
            {...control}
            size="small"
            autoFocus
            placeholder={category ? 'raw-3xl' : 'color.brand'}
            spellCheck={false}
            value={name}
            invalid={refusal !== null}
            onChange={(event) => setName(event.target.value)}
          />
        )}
      </DialogField>
      <DialogField
        label="Value"
        isWrong={fault !== null}
        hint={
          fault ? faultText(fault) : 'A raw value, or a reference to another token in curly braces: {color.primary}'
        }
      >
        {(control) => (
          <TextInput
            {...control}
            size="small"
            placeholder="32px"
            spellCheck={false}
            value={value}
            invalid={fault !== null}
            onChange={(event) => setValue(event.target.value)}
          />
        )}
      </DialogField>
      <DialogField
        label="Type"
        hint="The DTCG $type recorded on the token. Auto leaves it unset, which is valid — tools infer it."
      >
        {(control) => (
          <Select {...control} size="small" value={type} onChange={(event) => setType(event.target.value)}>
            <option value="">Auto — infer from value</option>
            {TOKEN_TYPES.map((one) => (
              <option key={one}>{one}</option>
            ))}
          </Select>
        )}
      </DialogField>
    </FormDialog>
  );
}

function nameHint(category: string, name: string, path: string): string {
  if (name) return `Full path: ${path}`;
  return category
    ? `Added under ${category} — dots create nesting.`
    : 'The category and its first token, with a dot between them: color.brand';
}
