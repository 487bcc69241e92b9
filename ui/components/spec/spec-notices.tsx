import './spec-notices.css';
import { formatYamlProblems, type YamlProblem } from '../../../common/yaml-validation.ts';
import { Alert, type AlertProps, Button } from '../../kit/kit.ts';

/** Stands above the document, as wide as it. */
export function SpecNotice({ className = '', ...rest }: AlertProps) {
  return <Alert {...rest} inverted className={`spec-notice ${className}`.trim()} />;
}

export interface UnsavedNoticeProps {
  reason: string;
  /** Absent where the same text would fail again. */
  onRetry?: () => void;
  /** The way on once the file has been put right elsewhere. */
  onReload?: () => void;
}

export function UnsavedNotice({ reason, onRetry, onReload }: UnsavedNoticeProps) {
  return (
    <SpecNotice
      variant="error"
      heading="Your edit isn't saved"
      action={
        (onRetry || onReload) && (
          <Button variant="secondary" size="small" inverted onClick={onRetry ?? onReload}>
            {onRetry ? 'Try again' : 'Drop it and reload'}
          </Button>
        )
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
