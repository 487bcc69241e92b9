/*
 * Draws the tour over the page: a backdrop, a lit area around the target and a card with the text
 * and buttons. useTourSteps decides which step is shown and where its target is, and the same
 * next, back and close serve both the keys and the card's buttons. A step with a target gets the
 * spotlight and a card beside it; one without gets a full backdrop and a centred card. While no
 * step is shown, the backdrop stands alone.
 */
import './product-tour.css';
import { X } from 'lucide-react';
import { type RefObject, useLayoutEffect, useRef, useState } from 'react';
import { createPortal } from 'react-dom';
import { Button, Heading, Icon } from '../../kit/kit.ts';
import { litArea, placeTourCard, type Rectangle } from './place-tour-card.ts';
import type { TourStep } from './tour-steps.ts';
import { useTourKeys } from './use-tour-keys.ts';
import { type TourWay, useTourSteps } from './use-tour-steps.ts';

const RING_WIDTH = 2;

export interface ProductTourProps extends TourWay {
  open: boolean;
}

/** Explains one thing on the screen after the other, while the rest is dimmed and out of reach. */
export function ProductTour({ open, ...way }: ProductTourProps) {
  // Closing unmounts OpenTour with all its state, so each opening begins anew. The portal puts it
  // directly in the body, outside the element that renders it.
  return open && createPortal(<OpenTour {...way} />, document.body);
}

function OpenTour(way: TourWay) {
  const { shown, next, back } = useTourSteps(way);
  const close = () => way.onClose();
  useTourKeys({ next, back, close });
  const step = shown && way.steps[shown.index];
  const target = shown?.target ?? null;
  return (
    <div className="product-tour" data-covers-page="">
      <div className="product-tour__backdrop" data-dimmed={target ? undefined : 'full'} />
      {target && <Spotlight target={target} />}
      {step && (
        <TourCard
          key={step.id}
          step={step}
          target={target}
          number={shown.index + 1}
          total={way.steps.length}
          onNext={next}
          onBack={back}
          onClose={close}
        />
      )}
    </div>
  );
}

function Spotlight({ target }: { target: Rectangle }) {
  const { top, left, width, height } = litArea(target);
  // In the order of the CSS inset shorthand: top, right, bottom, left. With a target at the
  // window's left edge the last one is -8, which the next line raises to 2px. The window is read
  // while rendering, so a new size needs a new render.
  const edges = [top, window.innerWidth - left - width, window.innerHeight - top - height, left];
  // At the window's edge its ring would be cut off.
  const inset = edges.map((distance) => `${Math.max(distance, RING_WIDTH)}px`).join(' ');
  return <div className="product-tour__spotlight" style={{ inset }} />;
}

interface TourCardProps {
  step: TourStep;
  target: Rectangle | null;
  number: number;
  total: number;
  onNext: () => void;
  onBack: () => void;
  onClose: () => void;
}

/** A new one for each step, so that a screen reader reads it when the focus arrives. */
function TourCard({ step, target, number, total, onNext, onBack, onClose }: TourCardProps) {
  const card = useRef<HTMLDivElement>(null);
  const nextButton = useRef<HTMLButtonElement>(null);
  const size = useSize(card);
  // Runs once for each card. The key in OpenTour makes a new card for each step, and that is what
  // moves the focus to its button again.
  useLayoutEffect(() => nextButton.current?.focus(), []);
  // Null without a target, which leaves out the style and adds the class for the centred card.
  const place = target && placeTourCard(target, size, step.placement);
  return (
    <div
      className={`product-tour__card ${place ? '' : 'product-tour__card--centered'}`.trim()}
      style={place ? { top: place.top, left: place.left } : undefined}
      role="dialog"
      aria-modal="true"
      aria-labelledby="product-tour-title"
      aria-describedby="product-tour-body"
      tabIndex={-1}
      ref={card}
    >
      <header className="product-tour__header">
        <Heading level="h2" size="subsection" className="product-tour__title" id="product-tour-title">
          {step.title}
        </Heading>
        <Button
          className="product-tour__close"
          variant="tertiary"
          size="small"
          aria-label="Close tour"
          leadingIcon={<Icon icon={X} size="small" />}
          onClick={onClose}
        />
      </header>
      <p className="product-tour__body" id="product-tour-body">
        {step.body}
      </p>
      <footer className="product-tour__footer">
        <span className="product-tour__progress">{`Step ${number} of ${total}`}</span>
        {number > 1 && (
          <Button variant="secondary" size="small" onClick={onBack}>
            Back
          </Button>
        )}
        <Button className="product-tour__next" size="small" onClick={onNext} ref={nextButton}>
          {number === total ? 'Done' : 'Next'}
        </Button>
      </footer>
    </div>
  );
}

function useSize(element: RefObject<HTMLElement | null>) {
  // A first guess for the render before the card can be measured; placeTourCard needs some size to
  // work with.
  const [size, setSize] = useState({ width: 340, height: 200 });
  // Has no list of dependencies on purpose: the card's height depends on its text and on the
  // window, so it is measured after each render. As a layout effect it corrects the place before
  // the browser paints.
  useLayoutEffect(() => {
    if (!element.current) return;
    const { offsetWidth: width, offsetHeight: height } = element.current;
    // Without this comparison each measurement would set a new object and bring on the next
    // render, without end.
    if (width !== size.width || height !== size.height) setSize({ width, height });
  });
  return size;
}
