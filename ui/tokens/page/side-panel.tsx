/*
 * Lays out a section with its children under a head, whose title is a plain string because it also
 * names the section for assistive technology.
 */
import './side-panel.css';
import type { ReactNode } from 'react';
import { Heading } from '../../kit/kit.ts';

interface SidePanelProps {
  title: string;
  /**
   * False or an empty string draws nothing, so callers can pass `condition && node`.
   */
  badge?: ReactNode;
  /** At the far end of the head. */
  note?: ReactNode;
  children: ReactNode;
}

export function SidePanel({ title, badge, note, children }: SidePanelProps) {
  return (
    <section className="token-side-panel" aria-label={title}>
      <header className="token-side-panel__head">
        <Heading level="h2" size="subsection" className="token-side-panel__title">
          {title}
        </Heading>
        {badge}
        {note && <span className="token-side-panel__note">{note}</span>}
      </header>
      {children}
    </section>
  );
}
