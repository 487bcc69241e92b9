/*
 * Asks for a brand by name and passes it on when it is in the list; the deleting itself is left to
 * the caller. A name that is not found stays in the form with a message until the text changes.
 */
import { useState } from 'react';
import { TextInput } from '../../kit/kit.ts';
import { DialogField } from './dialog-field.tsx';
import { FormDialog } from './form-dialog.tsx';

interface DeleteBrandDialogProps {
  activeBrand: string;
  brands: readonly string[];
  onChoose: (brand: string) => void;
  onClose: () => void;
}

/** Asks for the name, so that no brand goes by a slip of the pointer. */
export function DeleteBrandDialog({ activeBrand, brands, onChoose, onClose }: DeleteBrandDialogProps) {
  const [name, setName] = useState('');
  // Holds the name as it was submitted, for the message; null means there is nothing to tell.
  const [unknown, setUnknown] = useState<string | null>(null);
  const wanted = name.trim();
  const submit = () => {
    // The match is exact apart from spaces around the name, so a different case is not found. The
    // active brand never gets here, since the form cannot be submitted with it.
    if (brands.includes(wanted)) onChoose(wanted);
    else setUnknown(wanted);
  };
  return (
    <FormDialog
      title="Delete a brand"
      action="Delete…"
      variant="danger"
      canSubmit={wanted !== '' && wanted !== activeBrand}
      onSubmit={submit}
      onClose={onClose}
    >
      <DialogField
        label={`Enter the name of the brand to delete (cannot be "${activeBrand}"):`}
        isWrong={unknown !== null}
        hint={unknown !== null && `Brand "${unknown}" not found.`}
      >
        {(control) => (
          <TextInput
            {...control}
            size="small"
            autoFocus
            spellCheck={false}
            value={name}
            invalid={unknown !== null}
            onChange={(event) => {
              setName(event.target.value);
              // The message spoke of the old text, so it goes with the first edit.
              setUnknown(null);
            }}
          />
        )}
      </DialogField>
    </FormDialog>
  );
}
