import './guidance-page.css';
import { BookOpenText } from 'lucide-react';
import { useEffect } from 'react';
import { GUIDANCE_TOKEN_BUDGET, SYSTEM_GUIDANCE_FILENAME } from '../../common/project/system-guidance.ts';
import { Alert, Button, EmptyState, Spinner } from '../kit/kit.ts';
import { useStore } from '../store/store.ts';
import {
  createGuidance,
  estimateDraftGuidanceTokens,
  followGuidance,
  guidanceDraft,
  refreshGuidance,
  removeGuidance,
  saveGuidance,
  updateGuidance,
} from './guidance-draft.ts';
import { GuidanceForm } from './page/guidance-form.tsx';
import { GuidanceHeader } from './page/guidance-header.tsx';

/** Where the designer writes down what the agent reads before everything else. */
export function GuidancePage({ visible }: { visible: boolean }) {
  const { draft, fault, isLoading, isSaving, isDirty, error } = useStore(guidanceDraft, (now) => now);
  useEffect(() => (visible ? followGuidance() : undefined), [visible]);

  const failure = error && <Alert variant="error">{error}</Alert>;
  if (!draft) {
    if (isLoading) {
      return (
        <p className="guidance-page__loading">
          <Spinner size="small" announce={false} />
          Loading guidance...
        </p>
      );
    }
    return (
      <div className="guidance-page__empty">
        {failure}
        {fault && (
          <Alert variant="warning">
            {`${SYSTEM_GUIDANCE_FILENAME} is there, but can’t be read. ${fault} Correct it in an editor to keep what it says: guidance that you create here replaces it.`}
          </Alert>
        )}
        <EmptyState
          icon={BookOpenText}
          headingLevel="h1"
          title="No system guidance yet"
          description="Give the design system its own voice: principles, API conventions, and an accessibility baseline. Agents read it before every generation; without it they infer conventions from reference components."
          actions={<Button onClick={createGuidance}>Create guidance</Button>}
        />
      </div>
    );
  }

  const estimate = estimateDraftGuidanceTokens(draft);
  return (
    <div className="guidance-page">
      <GuidanceHeader estimate={estimate} isSaving={isSaving} onDelete={removeGuidance} />
      <div className="guidance-page__notes">
        {failure}
        {estimate > GUIDANCE_TOKEN_BUDGET && (
          <Alert variant="warning">
            Over the advisory budget — this whole document is sent with every generation. Trim it to the rules that must
            always hold; long-form guidance belongs in hosted docs pages.
          </Alert>
        )}
      </div>
      <div className="guidance-page__form">
        <GuidanceForm draft={draft} onChange={updateGuidance} />
      </div>
      {isDirty && (
        <div className="guidance-page__save">
          <span className="guidance-page__unsaved">Unsaved changes</span>
          <Button variant="secondary" size="small" disabled={isSaving} onClick={refreshGuidance}>
            Discard
          </Button>
          <Button size="small" loading={isSaving} onClick={saveGuidance}>
            Save guidance
          </Button>
        </div>
      )}
    </div>
  );
}
