/*
 * Asks for the name, value and type of a new token and hands the finished token to the caller.
 * Everything but the three typed strings is derived again at each render: name and category make
 * the path, the path and the other layers suggest a type, and the type guides how the value is
 * read and judged. Those results decide both the hints and whether the form can be submitted.
 */
import { useState } from 'react';
import { declaredType, faultOfMade, likelyType, typeToWrite } from '../../../common/tokens/likely-type.ts';
import type { TokenLayers } from '../../../common/tokens/token-layers.ts';
import type { TokenLeaf } from '../../../common/tokens/token-tree.ts';
import { Select, TextInput } from '../../kit/kit.ts';
import { faultText } from '../engine/token-check.ts';
import { useIsTyping } from '../values/use-is-typing.ts';
import { valueFromText } from '../values/value-notation.ts';
import { DialogField } from './dialog-field.tsx';
import { FormDialog } from './form-dialog.tsx';

/**
 * The choices besides Auto, which is the empty string in the state.
 */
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
  layer: string;
  /** Whose other tokens tell what a new one is. */
  layers: TokenLayers;
  /**
   * Gets the full path, category included. The dialog closes itself right after.
   */
  onAdd: (path: string, token: TokenLeaf) => void;
  onClose: () => void;
}

export function AddTokenDialog({ category, isFirst, whyRefused, layer, layers, onAdd, onClose }: AddTokenDialogProps) {
  const [name, setName] = useState('');
  const [value, setValue] = useState('');
  const [type, setType] = useState('');
  // An empty category is filtered out, so no dot leads the path: 'color' and 'brand' give
  // 'color.brand', and so does '' with 'color.brand'.
  const path = [category, name.trim()].filter(Boolean).join('.');
  // With no name the path would be the category alone, so nothing is asked or refused yet.
  const refusal = name.trim() ? whyRefused(path) : null;
  // A type picked by hand wins over what the layers declare. The empty object stands for the
  // token, which does not exist yet.
  const declared = type || declaredType({}, path, layer, layers);
  const likely = likelyType(value, path, layer, layers);
  const $value = valueFromText(value.trim(), undefined, declared, likely);
  const fault = value.trim() ? faultOfMade($value, declared, likely) : null;
  // The hook has to stay on the left of the &&: behind the fault check it would run in some
  // renders and not in others, which React forbids. The fault is told only after typing pauses.
  const isFaultTold = !useIsTyping(value) && fault !== null;
  // A fault blocks at once, even before it is told, unless it is marked as kept. Name and value
  // must hold more than spaces.
  const canAdd = Boolean(name.trim() && value.trim()) && refusal === null && (!fault || fault.isKept === true);

  const add = () => {
    // A picked type is always written. One already declared for the path is not repeated, and
    // otherwise the value may tell one.
    const $type = type || (declared ? undefined : typeToWrite($value, likely));
    // Spreading undefined adds nothing, so a token without a type has no $type key.
    onAdd(path, { $value, ...($type && { $type }) });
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
        hint="The DTCG $type recorded on the token. Auto records what the value tells, and else leaves it unset."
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

/**
 * Before a name is typed the hint explains the form; after that it shows the result, such as 'Full
 * path: color.brand'.
 */
function nameHint(category: string, name: string, path: string): string {
  if (name) return `Full path: ${path}`;
  return category
    ? `Added under ${category} — dots create nesting.`
    : 'The category and its first token, with a dot between them: color.brand';
}
