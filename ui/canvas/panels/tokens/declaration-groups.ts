/*
 * Sorts an element's declarations into labelled groups, one for each pair of state and
 * pseudo-element. Map.groupBy collects them under a joined key, then each group gets its label and
 * a rank, which serves the sorting and is dropped again. STATE_WORDS gives both the wording and,
 * by the order of its keys, the rank.
 */
import type { CanvasInspectedDeclaration } from '../../../../common/canvas/protocol.ts';

export interface DeclarationGroup {
  key: string;
  label: string;
  declarations: CanvasInspectedDeclaration[];
}

/** In the order in which they are shown. */
const STATE_WORDS: Record<string, string> = {
  ':hover': 'On hover',
  ':active': 'While pressed',
  ':focus': 'On focus',
  ':focus-visible': 'On keyboard focus',
  ':focus-within': 'When something inside has focus',
  ':visited': 'Once visited',
  ':target': 'When targeted',
};

/**
 * ":hover:focus-visible" gives [":hover", ":focus-visible"]; a state without any such match stays
 * whole.
 */
const pseudoClasses = (state: string): string[] => state.match(/:[a-z-]+/g) ?? [state];

export function stateLabel(state: string | null, pseudo: string | null): string {
  const when = state ? pseudoClasses(state).map((one) => STATE_WORDS[one] ?? one) : ['At rest'];
  return [when.join(', '), ...(pseudo ? [pseudo.replace(/^::/, '')] : [])].join(' · ');
}

/** At rest first, then by what the user does. */
export function groupDeclarationsByState(declarations: CanvasInspectedDeclaration[]): DeclarationGroup[] {
  const groups = Map.groupBy(declarations, ({ state, pseudo }) => `${state ?? ''}|${pseudo ?? ''}`);
  return [...groups]
    .map(([key, members]) => {
      const { state = null, pseudo = null } = members[0] ?? {};
      return { key, label: stateLabel(state, pseudo), declarations: members, rank: rankOf(state, pseudo) };
    })
    .sort((one, other) => one.rank - other.rank || one.key.localeCompare(other.key))
    .map(({ rank: _, ...group }) => group);
}

/**
 * Only the first pseudo-class counts: ":hover" gets 2, ":target" 8, and one without words 9,
 * behind all of them.
 */
function rankOf(state: string | null, pseudo: string | null): number {
  if (!state) return pseudo ? 1 : 0;
  const place = Object.keys(STATE_WORDS).indexOf(pseudoClasses(state)[0] ?? '');
  return place === -1 ? 9 : 2 + place;
}
