import './side-panel.css';
import type { ReactNode } from 'react';
import { Heading } from '../../kit/kit.ts';

export function SidePanel({ title, badge, children }: { title: string; badge?: ReactNode; children: ReactNode }) {
  return (
    <section className="token-side-panel" aria-label={title}>
      <header className="token-side-panel__head">
        <Heading level="h2" size="subsection" className="token-side-panel__title">
          {title}
        </Heading>
        {badge}
      </header>
      {children}
    </section>
  );
}
