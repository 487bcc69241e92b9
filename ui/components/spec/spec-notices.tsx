/*
 * Draws the warnings that belong to a spec: an edit that could not be saved, and YAML that does
 * not parse cleanly enough to sync. Both are built on one shared frame that fixes the look of the
 * alert, while saving again and dropping the edit are left to the callbacks.
 */
import './spec-notices.css';
import { formatYamlProblems, type YamlProblem } from '../../../common/text/yaml-validation.ts';
import { Alert, type AlertProps, Button } from '../../kit/kit.ts';
import type { UnsavedSpec } from '../spec-saving.ts';

/** Stands above the document, as wide as it. */
export function SpecNotice({ className = '', ...rest }: AlertProps) {
  // `inverted` and the class come after the spread, so a caller cannot undo them. The trim removes
  // the blank left when no class is given.
  return <Alert {...rest} inverted className={`spec-notice ${className}`.trim()} />;
}

interface UnsavedNoticeProps extends Pick<UnsavedSpec, 'reason' | 'hasClash'> {
  /** The agent has the spec. */
  isDisabled: boolean;
  onSaveAgain?: () => void;
  onDropEdits?: () => void;
}

/** Stays in sight wherever the document is scrolled to. */
export function UnsavedNotice({ reason, hasClash, isDisabled, onSaveAgain, onDropEdits }: UnsavedNoticeProps) {
  // `as const` keeps the exact strings as types; widened to `string`, they would not fit the
  // button's props when spread.
  const button = { variant: 'secondary', size: 'small', inverted: true, disabled: isDisabled } as const;
  // A clash changes the heading and the first button's label, but both labels call the same
  // `onSaveAgain`.
  return (
    <SpecNotice
      variant="error"
      className="spec-notice--unsaved"
      heading={hasClash ? "Your edit isn't saved: somebody else has changed the same" : "Your edit isn't saved"}
      action={
        <>
          <Button {...button} onClick={onSaveAgain}>
            {hasClash ? 'Save mine instead' : 'Try again'}
          </Button>
          <Button {...button} onClick={onDropEdits}>
            Drop my edit
          </Button>
        </>
      }
    >
      {reason}
    </SpecNotice>
  );
}

export function InvalidYamlNotice({ problems }: { problems: readonly YamlProblem[] }) {
  return (
    <SpecNotice variant="warning" heading="This spec won't sync until its YAML is fixed">
      {formatYamlProblems('This spec', problems)}
    </SpecNotice>
  );
}
