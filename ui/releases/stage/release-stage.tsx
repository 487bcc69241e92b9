import './release-stage.css';
import { type ReactNode, useId } from 'react';
import { Heading } from '../../kit/kit.ts';

export interface ReleaseStageProps {
  /** The stage's number on the way from one's own work to a published version. */
  step: number;
  title: string;
  /** What the stage deals with, in the words of those who build it. */
  aside?: string;
  /** A badge. */
  status?: ReactNode;
  /** No line leads on from it. */
  last?: boolean;
  children: ReactNode;
}

export function ReleaseStage({ step, title, aside, status, last = false, children }: ReleaseStageProps) {
  const titleId = useId();
  return (
    <section className="release-stage" aria-labelledby={titleId} data-last={last || undefined}>
      <span className="release-stage__marker" aria-hidden="true">
        {step}
      </span>
      <header className="release-stage__header">
        <Heading id={titleId} level="h2" size="subsection">
          {title}
        </Heading>
        {aside && <span className="release-stage__aside">{aside}</span>}
        {status && <span className="release-stage__status">{status}</span>}
      </header>
      <div className="release-stage__content">{children}</div>
    </section>
  );
}
