import { Select } from '../../kit/kit.ts';
import { useStore } from '../../store/store.ts';
import { published } from './published-releases.ts';
import { distributionTargetLabel } from './release-texts.ts';

/** Where packages go: for a new version and for the last one it is the same choice. */
export function TargetChoice({ disabled = false }: { disabled?: boolean }) {
  const { targets, targetId } = useStore(published, (now) => now);
  return (
    <Select
      size="small"
      aria-label="Where the package goes"
      value={targetId ?? ''}
      disabled={disabled}
      onChange={(event) => published.set({ targetId: Number(event.currentTarget.value) })}
    >
      {targets.map((target) => (
        <option key={target.id} value={target.id}>
          {distributionTargetLabel(target)}
        </option>
      ))}
    </Select>
  );
}
