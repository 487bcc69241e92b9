/*
 * Draws a miniature of the components in a starter pack from plain spans and a few kit parts. The
 * pack's name picks both the modifier class and the entry in a table of ready-made elements, so
 * drawing involves no state and no logic beyond that lookup. The whole sketch is hidden from
 * screen readers.
 */
import './component-sketch.css';
import { Check, ChevronDown, ChevronUp } from 'lucide-react';
import type { ReactNode } from 'react';
import type { StarterComponentPack } from '../../../common/project/project-scaffold.ts';
import { Badge, Icon } from '../../kit/kit.ts';

/** A small drawing of what a starter pack brings. It says nothing that the words beside it don't. */
export function ComponentSketch({ pack }: { pack: StarterComponentPack }) {
  // The outer element and its parts are spans, or kit parts, with no button or input among them,
  // so nothing in the drawing can be pressed or filled in.
  return (
    <span className={`component-sketch component-sketch--${pack}`} aria-hidden="true">
      {DRAWINGS[pack]}
    </span>
  );
}

/**
 * A placeholder for a line of text. It is a plain function that the table below calls while the
 * module loads, so it has to be defined above that table.
 */
const line = (length: 'long' | 'short') => (
  <span className={`component-sketch__line component-sketch__line--${length}`} />
);

/**
 * Keyed by the full pack type, so a pack added there without a drawing here fails the type check.
 * The elements are built once, at load, and reused for each sketch; that works because none of
 * them depends on props.
 */
const DRAWINGS: Record<StarterComponentPack, ReactNode> = {
  button: (
    <>
      <span className="component-sketch__button component-sketch__button--filled">Save</span>
      <span className="component-sketch__button">Cancel</span>
    </>
  ),
  badge: (
    <>
      <Badge size="xx-small" variant="success">
        Live
      </Badge>
      <Badge size="xx-small" variant="warning">
        Draft
      </Badge>
      <Badge size="xx-small" variant="info">
        12
      </Badge>
    </>
  ),
  typography: (
    <>
      <span className="component-sketch__letters">Aa</span>
      <span className="component-sketch__lines">
        {line('long')}
        {line('long')}
        {line('short')}
      </span>
    </>
  ),
  card: (
    <span className="component-sketch__card">
      <span className="component-sketch__image" />
      {line('long')}
      {line('short')}
    </span>
  ),
  form: (
    <>
      <span className="component-sketch__input">ana@</span>
      <span className="component-sketch__choices">
        <span className="component-sketch__checkbox">
          <Icon icon={Check} strokeWidth={4} />
        </span>
        <span className="component-sketch__radio" />
        {line('short')}
      </span>
    </>
  ),
  accordion: (
    <>
      <span className="component-sketch__row">
        {line('short')}
        <Icon icon={ChevronUp} size="small" />
      </span>
      {line('long')}
      <span className="component-sketch__row">
        {line('short')}
        <Icon icon={ChevronDown} size="small" />
      </span>
    </>
  ),
};
