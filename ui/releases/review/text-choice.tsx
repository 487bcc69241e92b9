/*
 * Renders the clashes between two branches' versions of a text as a pair of radios, each listing
 * what its side says at the clashing places, with the path of a place turned into words. The
 * choice is held outside: `chosen` comes in and a pick goes out through `onChoose`, so nothing is
 * remembered here.
 */
import type { TextChoice } from '../../../common/contract/change-requests.ts';
import './text-choice.css';
import type { TextKind } from '../../../common/sync/branches.ts';
import type { TextDifference } from '../../../common/sync/change-requests.ts';
import { Radio, RadioGroup } from '../../kit/kit.ts';

export const TEXT_LABELS: Record<TextKind, string> = { guidance: 'Guidance', config: 'Settings (corvalen.yml)' };

interface TextChoiceProps {
  difference: TextDifference;
  /** What the two branches are called. */
  source: string;
  target: string;
  /**
   * Undefined until a side is picked; the group then gets '' as its value, which matches neither
   * radio, so none is preselected.
   */
  chosen: TextChoice['side'] | undefined;
  onChoose: (side: TextChoice['side']) => void;
}

/** For a text in which both branches say something else in the same place. */
export function TextChoiceField({ difference, source, target, chosen, onChoose }: TextChoiceProps) {
  // `as const` keeps the literal types, so that `clash[side]` below can look up the words by the
  // radio's own value.
  const sides = [
    { side: 'source', branch: source },
    { side: 'target', branch: target },
  ] as const;
  return (
    <RadioGroup
      size="small"
      className="text-choice"
      legend={`${TEXT_LABELS[difference.kind]}: the two copies say different things here. Whose words count?`}
      value={chosen ?? ''}
      onValueChange={(side) => onChoose(side as TextChoice['side'])}
    >
      {sides.map(({ side, branch }) => (
        <Radio key={side} value={side}>
          Those of {branch}
          {difference.clashes.map((clash) => (
            <span key={clash.place} className="text-choice__words">
              {clash.place && <span className="text-choice__place">{placeName(clash.place)}</span>}
              {clash[side] || 'nothing'}
            </span>
          ))}
        </Radio>
      ))}
    </RadioGroup>
  );
}

/** `principles."Calm".guidance` in words. */
const placeName = (place: string) =>
  place
    .replace(/\.?"((?:[^"\\]|\\.)*)"\.?/g, ' “$1” ')
    .replaceAll('.', ' ')
    .trim();
