/*
 * Lays out titled sections and labelled fields, and takes an id from `useId` for each, so that
 * headings and labels stay tied to their own part however many are on the page.
 */
import { type ReactNode, useId } from 'react';
import { Label } from '../../kit/kit.ts';

export function Section({ title, hint, children }: { title: string; hint: string; children: ReactNode }) {
  const id = useId();
  return (
    <section className="guidance-page__section" aria-labelledby={id}>
      <div>
        <h2 id={id} className="guidance-page__section-title">
          {title}
        </h2>
        <p className="guidance-page__hint">{hint}</p>
      </div>
      <div className="guidance-page__fields">{children}</div>
    </section>
  );
}

/** `children` draws the control that bears the id. */
export function Field({ label, children }: { label: string; children: (id: string) => ReactNode }) {
  // The control has to take this id, or the label would name nothing.
  const id = useId();
  return (
    <div className="guidance-page__field">
      <Label size="small" htmlFor={id}>
        {label}
      </Label>
      {children(id)}
    </div>
  );
}
