import { branches } from '../../branches/branches.ts';
import { Alert, Button } from '../../kit/kit.ts';
import { useStore } from '../../store/store.ts';
import { branchReference, unitLabel } from '../stage/branch-names.ts';
import { branchWork } from '../stage/undertaking.ts';
import { getLatest, newsParts, ownBranch } from './own-branch.ts';

/** What the branch's base has got since. */
export function UpdateNotice({ disabled }: { disabled: boolean }) {
  const update = useStore(ownBranch, (now) => now.update);
  const all = useStore(branches, (now) => now.all);
  const isGetting = useStore(branchWork, (now) => now.underWay === 'latest');
  if (!update) return null;
  const { base, tokens, conflicts, texts } = update;
  const components = update.components.length + conflicts.length;
  const parts = newsParts({ components, tokens, texts });
  if (parts.length === 0) return null;
  const isOne = components + tokens <= 1 && parts.length === 1 && parts[0] !== 'the settings';
  const verb = isOne ? 'is' : 'are';
  const subject = branchReference(base, all).replace(/^t/, 'T');
  return (
    <Alert
      announce={false}
      action={
        <Button size="small" variant="secondary" loading={isGetting} disabled={disabled} onClick={getLatest}>
          Get latest
        </Button>
      }
    >
      <p className="work-stage__text">
        {subject} has moved on since you started: {parts.join(' and ')} {verb} newer there.
      </p>
      {conflicts.length > 0 && (
        <p className="work-stage__text">
          You both changed {conflicts.map(({ name }) => unitLabel(name)).join(', ')} — getting the latest combines your
          version with theirs.
        </p>
      )}
    </Alert>
  );
}
