/*
 * Shows an attached design file as a small card. The text is parsed into one result, and the
 * title, the swatches, the line of facts and the warnings are all drawn from it. The card keeps no
 * state of its own: removal goes to its owner through `onRemove`.
 */
import './design-md-preview.css';
import { FileText, TriangleAlert, X } from 'lucide-react';
import { useMemo } from 'react';
import { counted } from '../../common/text/counted.ts';
import { Button, Icon } from '../kit/kit.ts';
import { type DesignMdFile, designMdFontFamilies, type ParsedDesignMd, parseDesignMd } from './design-md.ts';

/**
 * Limits the swatches only. A file with 20 colors shows 16 of them, while the line of facts still
 * counts 20.
 */
const SWATCHES_SHOWN = 16;

export interface DesignMdPreviewProps extends DesignMdFile {
  onRemove: () => void;
}

/** An attached DESIGN.md: whose it is, its colours, and how much it defines. */
export function DesignMdPreview({ fileName, text, onRemove }: DesignMdPreviewProps) {
  // Parsing reads the YAML and splits the prose, so it runs again only for a new text, not when
  // the owner merely passes a new `onRemove`. Broken YAML comes back as a warning, so rendering
  // goes on.
  const parsed = useMemo(() => parseDesignMd(text), [text]);
  const colors = parsed.colors.slice(0, SWATCHES_SHOWN);
  return (
    <div className="design-md-preview">
      <header className="design-md-preview__header">
        <Icon icon={FileText} size="small" tone="muted" />
        <span className="design-md-preview__name">{parsed.name ? `${parsed.name} · ${fileName}` : fileName}</span>
        <Button
          variant="ghost"
          size="small"
          aria-label={`Remove ${fileName}`}
          leadingIcon={<Icon icon={X} size="small" />}
          onClick={onRemove}
        />
      </header>
      {colors.length > 0 && (
        <ul className="design-md-preview__colors" aria-label="Colors">
          {colors.map(({ name, value }) => (
            <li
              key={name}
              className="design-md-preview__color"
              title={`${name}: ${value}`}
              // As a colour only: a background could fetch a picture.
              style={{ backgroundColor: value }}
            >
              <span className="visually-hidden">{`${name}: ${value}`}</span>
            </li>
          ))}
        </ul>
      )}
      <p className="design-md-preview__facts">{factsOf(parsed)}</p>
      {parsed.warnings.map((warning) => (
        <p key={warning} className="design-md-preview__warning">
          <Icon icon={TriangleAlert} size="small" tone="warning" />
          {warning}
        </p>
      ))}
    </div>
  );
}
DesignMdPreview.displayName = 'DesignMdPreview';

function factsOf(parsed: ParsedDesignMd): string {
  const { colors, rounded, spacing, components, sections } = parsed;
  // Gives false for zero, which the filter below drops. The second noun is for plurals such as
  // "radii".
  const counts = (amount: number, ...nouns: [one: string, many?: string]) => amount > 0 && counted(amount, ...nouns);
  const facts = [
    counts(colors.length, 'color'),
    designMdFontFamilies(parsed).join(', '),
    counts(rounded.length, 'radius', 'radii'),
    counts(spacing.length, 'spacing step'),
    counts(components.length, 'component entry', 'component entries'),
    counts(sections.length, 'section'),
  ];
  // Without fonts the joined families are an empty string, which is dropped too. Prose without a
  // `##` heading or front matter leaves no facts, so the fallback text stands there.
  return facts.filter(Boolean).join(' · ') || 'No tokens or sections found';
}
