/*
 * Shows a request's questions as a form of one or more pages and hands all the answers over
 * together at the end. `Questionnaire` decides when a form starts afresh, while `Form` holds the
 * answers and the page index and draws a `Field` for each question of the page. A change goes up
 * from the field into that one record of answers, which an effect copies into `given` under the
 * request object. A form mounted again for the same request therefore has its answers back, though
 * it opens on the first page.
 */
import './questions/questionnaire.css';
import { type FormEvent, useEffect, useRef, useState } from 'react';
import { Button, Heading } from '../kit/kit.ts';
import { Field } from './questions/questionnaire-field.tsx';
import { type Answers, questionnaireDefaults, questionnairePages } from './questions/questionnaire-form.ts';
import type { QuestionnaireRequest, QuestionnaireValue } from './tools/questions.ts';

export type { Answers } from './questions/questionnaire-form.ts';
export type { QuestionnaireRequest } from './tools/questions.ts';

export interface QuestionnaireProps {
  questionnaire: QuestionnaireRequest;
  /**
   * Gets the answers of all pages, with the defaults of questions that were left untouched.
   */
  onSubmit: (answers: Answers) => void;
  /**
   * Called without answers: what has been chosen so far isn't passed along.
   */
  onSkip: () => void;
}

/** As far as they are given, for whoever comes back to the form. */
const given = new WeakMap<QuestionnaireRequest, Answers>();

/** Questions a few at a time, each with an answer to begin with. */
export function Questionnaire(props: QuestionnaireProps) {
  // Another request begins anew.
  const [form, setForm] = useState({ questionnaire: props.questionnaire, number: 0 });
  // Requests are compared by identity, so a caller must pass the same object while it means the
  // same questions. An equal copy would start the form over.
  if (form.questionnaire !== props.questionnaire) {
    // Setting state while rendering makes React render again at once, before the old form is shown
    // with the new request. The condition above then no longer holds, which ends the loop.
    setForm({ questionnaire: props.questionnaire, number: form.number + 1 });
  }
  // A new key mounts a new `Form`, so its answers and page index are initialized again.
  return <Form key={form.number} {...props} />;
}
Questionnaire.displayName = 'Questionnaire';

function Form({ questionnaire, onSubmit, onSkip }: QuestionnaireProps) {
  const [answers, setAnswers] = useState(() => given.get(questionnaire) ?? questionnaireDefaults(questionnaire));
  // `void` drops the map that `set` returns, since an effect may return nothing but a cleanup
  // function.
  useEffect(() => void given.set(questionnaire, answers), [questionnaire, answers]);
  const [index, setIndex] = useState(0);
  const form = useRef<HTMLFormElement>(null);
  const pages = questionnairePages(questionnaire);
  const { heading, fields } = pages[index] ?? { fields: [] };
  // There is at least one page even without questions, so the button that submits can be reached.
  const isLast = index === pages.length - 1;

  const submit = (event: FormEvent) => {
    event.preventDefault();
    if (isLast) onSubmit(answers);
    else setIndex(index + 1);
  };
  // Builds on the latest answers rather than those of this render, so that two changes in quick
  // succession both count.
  const answer = (id: string) => (value: QuestionnaireValue) => setAnswers((now) => ({ ...now, [id]: value }));
  useFocusOnNewPage(form, index);

  return (
    <section className="questionnaire">
      <form className="questionnaire__form" ref={form} onSubmit={submit} tabIndex={-1}>
        <header className="questionnaire__header">
          <Heading level="h2" size="subsection" className="questionnaire__title">
            {questionnaire.title}
          </Heading>
          {questionnaire.description && <p className="questionnaire__description">{questionnaire.description}</p>}
          {pages.length > 1 && <Progress page={index + 1} count={pages.length} />}
        </header>
        <fieldset className="questionnaire__section">
          {heading && <legend className="questionnaire__section-heading">{heading}</legend>}
          {fields.map((field) => (
            <Field key={field.id} field={field} value={answers[field.id]} onChange={answer(field.id)} />
          ))}
        </fieldset>
        <div className="questionnaire__actions">
          {index > 0 && (
            <Button variant="tertiary" size="small" onClick={() => setIndex(index - 1)}>
              Back
            </Button>
          )}
          <Button type="submit" size="small">
            {isLast ? 'Continue with these choices' : 'Next'}
          </Button>
          <Button variant="secondary" size="small" onClick={onSkip}>
            Skip — use defaults
          </Button>
        </div>
      </form>
    </section>
  );
}

/**
 * `page` counts from 1: the first of two pages fills half of the track, the last one all of it.
 */
function Progress({ page, count }: { page: number; count: number }) {
  return (
    <div className="questionnaire__progress">
      <span className="questionnaire__progress-label">{`Step ${page} of ${count}`}</span>
      <div className="questionnaire__progress-track">
        <div className="questionnaire__progress-fill" style={{ width: `${(page / count) * 100}%` }} />
      </div>
    </div>
  );
}

/** The next page begins at its top, for the eye and for the keyboard. */
function useFocusOnNewPage(form: React.RefObject<HTMLFormElement | null>, page: number): void {
  // Starts with the page at mount, so that a form that has just appeared doesn't take the focus.
  const shown = useRef(page);
  useEffect(() => {
    if (shown.current === page) return;
    shown.current = page;
    // Focus would scroll in its own way, so that is held back and the next line sets the position.
    // The form can take focus because of its `tabIndex` of -1.
    form.current?.focus({ preventScroll: true });
    form.current?.scrollIntoView({ block: 'start' });
  }, [form, page]);
}
