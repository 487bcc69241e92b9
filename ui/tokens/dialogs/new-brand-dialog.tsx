/*
 * Asks for the name of a new brand, the brand to copy and what to do after that. The caller owns
 * the three values: each change goes out through a handler and comes back as a prop. The dialog
 * checks the name and holds the submit button back until it is valid and free. `onCreate` carries
 * no values, so the caller creates the brand from the state it already has.
 */
import './new-brand-dialog.css';
import { Copy, Sparkles } from 'lucide-react';
import { isValidBrandName } from '../../../common/tokens/brand-names.ts';
import { Icon, Radio, RadioGroup, Select, TextInput } from '../../kit/kit.ts';
import { DialogField } from './dialog-field.tsx';
import { FormDialog } from './form-dialog.tsx';

/**
 * Each entry gives one radio button and, through its `id`, one member of `BrandCreationMode`. A
 * new entry therefore reaches the dialog by itself, but the code that acts on the mode has to
 * learn of it. `as const` keeps the ids as literals; without it the type would widen to `string`.
 */
const BRAND_CREATION_MODES = [
  { id: 'copy', label: 'Copy', description: 'Start as an exact duplicate of the source brand.', icon: Copy },
  {
    id: 'generate',
    label: 'Generate from inspiration',
    description: 'Copy, then open the AI generator to re-theme it.',
    icon: Sparkles,
  },
] as const;

export type BrandCreationMode = (typeof BRAND_CREATION_MODES)[number]['id'];

interface NewBrandDialogProps {
  name: string;
  mode: BrandCreationMode;
  source: string;
  /**
   * Serves twice: as the choices to start from and as the names that are taken.
   */
  brands: readonly string[];
  onNameChange: (name: string) => void;
  onModeChange: (mode: BrandCreationMode) => void;
  onSourceChange: (brand: string) => void;
  onCreate: () => void;
  onClose: () => void;
}

/**
 * The handlers are gathered in `on`. The name handler gets text that is already cleaned: it is
 * lowercased and then stripped of all but a-z, 0-9 and hyphens, so typing “My Brand!” gives
 * “mybrand”.
 */
export function NewBrandDialog({ name, mode, source, brands, ...on }: NewBrandDialogProps) {
  // Kept apart from the validity check because it has a message of its own. A taken name turns the
  // hint into an alert and marks the input, while a name that is invalid for another reason just
  // keeps the button disabled.
  const isTaken = brands.includes(name);
  return (
    <FormDialog
      title="New brand"
      action="Create brand"
      canSubmit={isValidBrandName(name) && !isTaken}
      onSubmit={on.onCreate}
      onClose={on.onClose}
    >
      <DialogField
        label="Name"
        isWrong={isTaken}
        hint={isTaken ? `A brand named "${name}" already exists.` : 'Lowercase letters, numbers and hyphens.'}
      >
        {(control) => (
          <TextInput
            {...control}
            size="small"
            autoFocus
            placeholder="brand-name"
            spellCheck={false}
            value={name}
            invalid={isTaken}
            onChange={(event) => on.onNameChange(event.target.value.toLowerCase().replace(/[^a-z0-9-]/g, ''))}
          />
        )}
      </DialogField>
      <DialogField
        label="Start from"
        hint="Copies the semantic and component layers. The primitive palette is shared across all brands."
      >
        {(control) => (
          <Select {...control} size="small" value={source} onChange={(event) => on.onSourceChange(event.target.value)}>
            {brands.map((brand) => (
              <option key={brand}>{brand}</option>
            ))}
          </Select>
        )}
      </DialogField>
      <RadioGroup
        size="small"
        legend="Then"
        value={mode}
        onValueChange={(chosen) => on.onModeChange(chosen as BrandCreationMode)}
      >
        {BRAND_CREATION_MODES.map(({ id, label, description, icon }) => (
          <Radio key={id} value={id}>
            <span className="new-brand-dialog__mode">
              <Icon icon={icon} size="small" tone="muted" />
              {label}
              <span className="new-brand-dialog__description">{description}</span>
            </span>
          </Radio>
        ))}
      </RadioGroup>
    </FormDialog>
  );
}
