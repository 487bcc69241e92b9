/*
 * Draws a radio group for each file, with the pictures of both versions side by side. The choice
 * is held by the parent: a pick is handed up as a new map with that one file changed, and shows
 * here once it comes back as `chosen`. Without `onChoose` the same layout has labels and pictures
 * but no radios.
 */
import './file-choices.css';
import type { ComparedFile, FileChoice, FileSide } from '../../../common/sync/components.ts';
import { Radio, RadioGroup } from '../../kit/kit.ts';
import { FilePicture } from './file-picture.tsx';

const SIDES = [
  ['theirs', 'Theirs'],
  ['mine', 'Yours'],
] as const;

interface FileChoicesProps {
  files: readonly ComparedFile[];
  /** A file that isn't named stays as the designer has it. */
  chosen?: FileChoice;
  disabled?: boolean;
  /** Left out where both are only shown. */
  onChoose?: ((chosen: FileChoice) => void) | undefined;
}

/** The two pictures of each file that nobody can combine. */
export function FileChoices({ files, chosen = {}, disabled = false, onChoose }: FileChoicesProps) {
  return files.map((file) => (
    <RadioGroup
      key={file.name}
      className="file-choice"
      size="small"
      orientation="horizontal"
      legend={file.name}
      disabled={disabled}
      value={chosen[file.name] ?? 'mine'}
      onValueChange={(side) => onChoose?.({ ...chosen, [file.name]: side as FileSide })}
    >
      {SIDES.map(([side, label]) => {
        // A side without the file has no address, so FilePicture shows its note instead of an
        // image.
        const picture = <FilePicture content={file[side] ?? ''} alt="" />;
        return (
          <div key={side} className="file-choice__side">
            {onChoose ? (
              <Radio value={side}>
                {label}
                {picture}
              </Radio>
            ) : (
              <>
                {label}
                {picture}
              </>
            )}
          </div>
        );
      })}
    </RadioGroup>
  ));
}
