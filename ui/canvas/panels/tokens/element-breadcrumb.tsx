/*
 * Names the inspected element and lists the elements around it as buttons that move the inspection
 * outwards. Labels come from the canvas's own name for an element or else from its classes, and a
 * click hands the ancestor's selector back to the owner.
 */
import { ChevronRight } from 'lucide-react';
import type { CanvasInspectResult } from '../../../../common/canvas/protocol.ts';
import { Badge, Icon } from '../../../kit/kit.ts';
import { elementLabel, segmentLabel } from './selector-labels.ts';

interface ElementBreadcrumbProps extends Pick<CanvasInspectResult, 'path' | 'tag' | 'name' | 'climbed' | 'ancestors'> {
  /** Gets the ancestor's selector. */
  onSelectAncestor: (selector: string) => void;
}

/** The inspected element by name, below the elements that it sits in. */
export function ElementBreadcrumb({ path, tag, name, climbed, ancestors, onSelectAncestor }: ElementBreadcrumbProps) {
  // Ancestors that have neither a name nor a speaking class are left out, so neighbours in the
  // trail need not be parent and child in the page.
  const around = ancestors.flatMap(({ segment, selector, name: spoken }) => {
    const label = spoken ?? segmentLabel(segment)?.label;
    return label ? [{ segment, selector, label }] : [];
  });
  // Without a name this takes the last segment that has one, which can be an ancestor's: "div.card
  // > span" is shown as "Card" with the tag "div".
  const element = elementLabel(path, tag, name);
  return (
    <div className="element-breadcrumb" title={path}>
      {around.length > 0 && (
        <ol className="element-breadcrumb__trail" aria-label="Inside — select one to inspect it instead">
          {around.map(({ segment, selector, label }) => (
            <li key={selector}>
              <button
                type="button"
                className="element-breadcrumb__link"
                title={`Inspect ${segment}`}
                onClick={() => onSelectAncestor(selector)}
              >
                {label}
              </button>
              <Icon icon={ChevronRight} size="small" />
            </li>
          ))}
        </ol>
      )}
      <p className="element-breadcrumb__element">
        <strong>{element.label}</strong>
        <code>{element.tag}</code>
        {element.modifiers.map((modifier) => (
          <Badge key={modifier} size="xx-small">
            {modifier}
          </Badge>
        ))}
      </p>
      {climbed && (
        <p className="element-breadcrumb__climbed">
          You clicked inside this — it’s the nearest part with its own styles.
        </p>
      )}
    </div>
  );
}
