/*
 * Draws a decorative grid of sketches: an arc burst, a token sketch and one tile for each listed
 * component pack. It is hidden from assistive technology, so nothing that a user must know belongs
 * in it.
 */
import './system-picture.css';
import type { StarterComponentPack } from '../../../common/project/project-scaffold.ts';
import { ArcBurst } from '../../kit/kit.ts';
import { ComponentSketch } from '../sketches/component-sketch.tsx';
import { TokenSketch } from '../sketches/token-sketch.tsx';

/**
 * Sets the order of the tiles; each name is also the ending of its tile's class.
 */
const PACKS: StarterComponentPack[] = ['typography', 'button', 'card', 'form', 'badge', 'accordion'];

/** A design system at a glance: stands where recent projects do later. */
export function SystemPicture() {
  return (
    <div className="system-picture" aria-hidden="true">
      <div className="system-picture__tile system-picture__tile--arcs">
        <ArcBurst variant="spectrum" orientation="bottom-left" />
      </div>
      <div className="system-picture__tile system-picture__tile--tokens">
        <TokenSketch start="match" />
      </div>
      {PACKS.map((pack) => (
        <div key={pack} className={`system-picture__tile system-picture__tile--${pack}`}>
          <ComponentSketch pack={pack} />
        </div>
      ))}
    </div>
  );
}
