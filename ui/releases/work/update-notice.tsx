import { counted } from '../../../common/text/counted.ts';
import { branches } from '../../branches/branches.ts';
import { Alert, Button } from '../../kit/kit.ts';
import { useStore } from '../../store/store.ts';
import { copyReference, unitLabel } from '../stage/copy-texts.ts';
import { copyWork } from '../stage/undertaking.ts';
import { getLatest, ownCopy } from './own-copy.ts';

/** What the copy's base has got since. */
export function UpdateNotice({ disabled }: { disabled: boolean }) {
  const update = useStore(ownCopy, (now) => now.update);
  const all = useStore(branches, (now) => now.all);
  const isGetting = useStore(copyWork, (now) => now.underWay === 'latest');
  if (!update) return null;
  const { base, tokens, conflicts } = update;
  const components = update.components.length + conflicts.length;
  if (components + tokens === 0) return null;
  const parts = [
    ...(components > 0 ? [counted(components, 'component')] : []),
    ...(tokens > 0 ? [counted(tokens, 'token')] : []),
  ];
  const verb = components + tokens === 1 ? 'is' : 'are';
  const subject = copyReference(base, all).replace(/^t/, 'T');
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
