/** Why the component exists, when to use it, and what was decided about it. */
import './reasoning.css';
import { CircleCheck, CircleX, Compass, Milestone, Target } from 'lucide-react';
import { Icon } from '../../../kit/kit.ts';
import { EditableText } from '../editable-text.tsx';
import { reflow } from '../reflow.ts';
import { Code, Each, Subtitle } from '../spec-parts.tsx';
import { SpecSection } from '../spec-section.tsx';
import { type AvoidView, normalizeDecision, type UsageView } from '../spec-values.ts';

export interface IntentSectionProps {
  intent: string;
  /**
   * Its presence chooses the mode: an editable field with it, a plain paragraph without it.
   */
  onSave?: (text: string) => void;
  /**
   * Disables the field but does not switch to the paragraph; that takes a missing `onSave`.
   */
  editingDisabled?: boolean;
}

/**
 * The field gets `intent` as it is, while the paragraph gets it through `reflow`, which joins some
 * of its lines. Giving the field the reflowed text would put line breaks before the user that
 * differ from those in the source.
 */
export function IntentSection({ intent, onSave, editingDisabled }: IntentSectionProps) {
  return (
    <SpecSection icon={Target} title="Intent">
      {onSave ? (
        <div className="spec-intent">
          <EditableText
            value={intent}
            onSave={onSave}
            multiline
            ariaLabel="intent"
            placeholder="Describe what this component is for and when to use it…"
            inputClassName="spec-intent__input"
            disabled={editingDisabled}
          />
        </div>
      ) : (
        <p className="spec-intent">{reflow(intent)}</p>
      )}
    </SpecSection>
  );
}
IntentSection.displayName = 'IntentSection';

export interface UsageSectionProps {
  /**
   * Already normalized: `do` holds plain texts, and `avoid` holds records with a `situation` and
   * perhaps an `instead` and a `why`. The bare list "one", 2 and a blank arrives as "one" and "2"
   * under `do`.
   */
  usage: UsageView;
}

/**
 * Either list may be empty, and its heading then goes with it. `normalizeUsage` gives undefined
 * when both would be empty, and `SpecDocument` then leaves out the section, so it does not stand
 * there with a title alone.
 */
export function UsageSection({ usage }: UsageSectionProps) {
  return (
    <SpecSection icon={Compass} title="Usage">
      <div className="spec-usage">
        {usage.do.length > 0 && (
          <div>
            <Subtitle>Do</Subtitle>
            <ul className="spec-usage__list">
              <Each of={usage.do}>
                {(situation) => (
                  <li className="spec-usage__item">
                    <Icon icon={CircleCheck} size="small" tone="success" />
                    <div>{situation}</div>
                  </li>
                )}
              </Each>
            </ul>
          </div>
        )}
        {usage.avoid.length > 0 && (
          <div>
            <Subtitle>Avoid</Subtitle>
            <ul className="spec-usage__list">
              <Each of={usage.avoid}>{(entry) => <AvoidItem {...entry} />}</Each>
            </ul>
          </div>
        )}
      </div>
    </SpecSection>
  );
}
UsageSection.displayName = 'UsageSection';

/**
 * The situation "steps" with the alternative "Stepper" and the reason "order" reads "steps — use
 * Stepper instead", with "order" below it. The words around the alternative are quoted strings
 * because JSX drops blanks next to a line break, which would glue them to the name.
 */
function AvoidItem({ situation, instead, why }: AvoidView) {
  return (
    <li className="spec-usage__item">
      <Icon icon={CircleX} size="small" tone="error" />
      <div>
        {situation}
        {instead && (
          <>
            {' — use '}
            <Code>{instead}</Code>
            {' instead'}
          </>
        )}
        {why && <p className="spec-note">{why}</p>}
      </div>
    </li>
  );
}

export interface DecisionsSectionProps {
  /**
   * Entries may be bare texts, records or something else; `normalizeDecision` turns each into two
   * strings.
   */
  decisions: readonly unknown[];
  /** `position` counts from 0. */
  onSaveField?: (position: number, field: 'decision' | 'rationale', text: string) => void;
  editingDisabled?: boolean;
}

/**
 * `map` keeps one row for each entry, even for one that normalizes to two empty texts, so
 * `position` is the entry's place in `decisions`. Dropping rows here would shift the positions
 * after them, and `onSaveField` would name the wrong decision. Labels count from 1, so position 0
 * is read out as "decision 1". While editing is possible an empty rationale keeps its field, so
 * that one can be added; otherwise its paragraph is left out.
 */
export function DecisionsSection({ decisions, onSaveField, editingDisabled }: DecisionsSectionProps) {
  return (
    <SpecSection icon={Milestone} title="Decisions" count={decisions.length}>
      <ol className="spec-decisions">
        <Each of={decisions.map(normalizeDecision)}>
          {({ decision, rationale }, position) => (
            <li className="spec-decisions__item">
              {onSaveField ? (
                <>
                  <div className="spec-decisions__decision">
                    <EditableText
                      value={decision}
                      onSave={(text) => onSaveField(position, 'decision', text)}
                      multiline
                      ariaLabel={`decision ${position + 1}`}
                      placeholder="What was decided…"
                      inputClassName="spec-decisions__input"
                      disabled={editingDisabled}
                    />
                  </div>
                  <div className="spec-note">
                    <EditableText
                      value={rationale}
                      onSave={(text) => onSaveField(position, 'rationale', text)}
                      multiline
                      ariaLabel={`rationale for decision ${position + 1}`}
                      placeholder="Why this was decided…"
                      inputClassName="spec-decisions__input"
                      disabled={editingDisabled}
                    />
                  </div>
                </>
              ) : (
                <>
                  <p className="spec-decisions__decision">{decision}</p>
                  {rationale && <p className="spec-note">{reflow(rationale)}</p>}
                </>
              )}
            </li>
          )}
        </Each>
      </ol>
    </SpecSection>
  );
}
DecisionsSection.displayName = 'DecisionsSection';
