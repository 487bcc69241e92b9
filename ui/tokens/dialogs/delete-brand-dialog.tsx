import { type FormEvent, useId, useState } from 'react';
import { Button, ModalDialog, TextInput } from '../../kit/kit.ts';
import { DialogField } from './dialog-field.tsx';

interface DeleteBrandDialogProps {
  activeBrand: string;
  brands: readonly string[];
  onChoose: (brand: string) => void;
  onClose: () => void;
}

/** Asks for the name, so that no brand goes by a slip of the pointer. */
export function DeleteBrandDialog({ activeBrand, brands, onChoose, onClose }: DeleteBrandDialogProps) {
  const form = useId();
  const [name, setName] = useState('');
  const [unknown, setUnknown] = useState<string | null>(null);
  const wanted = name.trim();
  const canGoOn = wanted !== '' && wanted !== activeBrand;
  const submit = (event: FormEvent) => {
    event.preventDefault();
    if (!canGoOn) return;
    if (brands.includes(wanted)) onChoose(wanted);
    else setUnknown(wanted);
  };
  return (
    <ModalDialog
      title="Delete a brand"
      width={480}
      onClose={onClose}
      footer={
        <>
          <Button variant="tertiary" size="small" onClick={onClose}>
            Cancel
          </Button>
          <Button type="submit" form={form} variant="danger" size="small" disabled={!canGoOn}>
            Delete…
          </Button>
        </>
      }
    >
      <form id={form} className="token-dialog" onSubmit={submit}>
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
                setUnknown(null);
              }}
            />
          )}
        </DialogField>
      </form>
    </ModalDialog>
  );
}
