import { useState } from 'react';
import { groupsType } from '../../../common/tokens/token-changes.ts';
import type { TokenDocument, TokenLeaf } from '../../../common/tokens/token-tree.ts';
import { Select, TextInput } from '../../kit/kit.ts';
import { likelyType } from '../engine/likely-type.ts';
import { faultText, findFault } from '../engine/token-check.ts';
import { useIsTyping } from '../values/use-is-typing.ts';
import { valueFromText } from '../values/value-notation.ts';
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
  /** The layer's, whose other tokens tell what a new one is. */
  document: TokenDocument;
  onAdd: (path: string, token: TokenLeaf) => void;
  onClose: () => void;
}

export function AddTokenDialog({ category, isFirst, whyRefused, document, onAdd, onClose }: AddTokenDialogProps) {
  const [name, setName] = useState('');
  const [value, setValue] = useState('');
  const [type, setType] = useState('');
  const path = [category, name.trim()].filter(Boolean).join('.');
  const refusal = name.trim() ? whyRefused(path) : null;
  const kind = type || groupsType(document, path);
  const likely = likelyType(document, path, value);
  const $value = valueFromText(value.trim(), undefined, kind, likely);
  const fault = value.trim() ? findFault($value, kind, likely) : null;
  const isFaultTold = !useIsTyping(value) && fault !== null;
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
        isWrong={isFaultTold}
        hint={
          isFaultTold
            ? faultText(fault)
            : 'A raw value, or a reference to another token in curly braces: {color.primary}'
        }
      >
        {(control) => (
          <TextInput
            {...control}
            size="small"
            placeholder="32px"
            spellCheck={false}
            value={value}
            invalid={isFaultTold}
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
