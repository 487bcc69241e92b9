import './preview-placeholder.css';
import { EmptyState, Logo } from '../kit/kit.ts';

/** The stage while there is no component yet. */
export function PreviewPlaceholder({ description }: { description: string }) {
  return (
    <div className="preview-placeholder">
      <div className="preview-placeholder__artwork" aria-hidden="true">
        <Logo mark="icon" surface="dark" />
      </div>
      <EmptyState size="large" title="Generate a component to see the preview" description={description} />
    </div>
  );
}
