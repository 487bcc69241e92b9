/*
 * Shows the token trees that were found as a row of toggle buttons, each with its directory, its
 * shape and the number of tokens read. The choice itself lives with the caller, which passes in an
 * index and gets the pressed one back.
 */
import type { TokenConfigProposal, TokenTreeCandidate } from '../../../common/tokens/token-import.ts';

export interface CandidateChoiceProps {
  /** Best first. */
  proposals: readonly TokenConfigProposal[];
  /**
   * A position in proposals, so it holds only for the same list in the same order.
   */
  selected: number;
  onSelect: (index: number) => void;
}

/** The token trees that were found. */
export function CandidateChoice({ proposals, selected, onSelect }: CandidateChoiceProps) {
  return (
    // biome-ignore lint/a11y/useSemanticElements: buttons need no form around them
    <div className="token-import__candidates" role="group" aria-label="Token trees found">
      {proposals.map(({ candidate, dryRun }, index) => (
        <button
          key={`${candidate.dir} ${candidate.shape}`}
          type="button"
          className={`token-import__candidate ${index === selected ? 'token-import__candidate--active' : ''}`.trim()}
          aria-pressed={index === selected}
          onClick={() => onSelect(index)}
        >
          <strong>{candidate.dir || '.'}</strong>
          <span>
            {shapeOf(candidate)} · {dryRun.tokensRead} tokens
          </span>
        </button>
      ))}
    </div>
  );
}

/**
 * Any shape but flat is described by its brands, such as "2 brands". A flat tree with a layer file
 * like theme/role.json reads "with its folders"; with role.json alone, or no layer files, it reads
 * "flat".
 */
function shapeOf({ shape, brands, layerFiles }: TokenTreeCandidate): string {
  if (shape !== 'flat') return brands.length === 1 ? '1 brand' : `${brands.length} brands`;
  return layerFiles.some((file) => file.includes('/')) ? 'with its folders' : 'flat';
}
