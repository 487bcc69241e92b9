import './specimen.css';
import type { ReactNode } from 'react';

export const specimenId = (name: string) => `member-${name.toLowerCase().replaceAll(/[^a-z0-9]+/g, '-')}`;

interface SpecimenProps {
  /** The member's name as one imports it; also its anchor. */
  name: string;
  /** One sentence on when to take it. */
  note?: string;
  /** "stacked" gives wide members (tables, navigation) the full width, one surface above the other. */
  layout?: 'side-by-side' | 'stacked';
  children: (inverted: boolean) => ReactNode;
}

/** One member on the light and on the inverse surface. */
export function Specimen({ name, note, layout = 'side-by-side', children }: SpecimenProps) {
  return (
    <article className="specimen" id={specimenId(name)} data-specimen={name}>
      <header className="specimen__header">
        <h3 className="specimen__name">{name}</h3>
        {note && <p className="specimen__note">{note}</p>}
      </header>
      <div className={`specimen__surfaces specimen__surfaces--${layout}`}>
        <div className="specimen__surface">{children(false)}</div>
        <div className="specimen__surface" data-surface="inverse">
          {children(true)}
        </div>
      </div>
    </article>
  );
}

interface RowProps {
  label?: string;
  /** "column" for members that fill the width: fields, cards, lists. */
  direction?: 'row' | 'column';
  children: ReactNode;
}

/** A labelled run of examples: one variant in its sizes, or one size in its states. */
export function Row({ label, direction = 'row', children }: RowProps) {
  return (
    <div className="specimen-row">
      {label && <p className="specimen-row__label">{label}</p>}
      <div className={`specimen-row__examples specimen-row__examples--${direction}`}>{children}</div>
    </div>
  );
}
