/*
 * Shows two toggle buttons and, beneath them, the files of the version that is open. A click opens
 * or closes a side and, if nothing is stored for it yet, starts the load that SIDES names for it.
 * The result is kept in state under that side, and Files draws from it a loading note, a failure
 * note or the texts.
 */
import { useState } from 'react';
import type { ComponentConflict } from '../../../common/sync/components.ts';
import { Button } from '../../kit/kit.ts';
import { fetchTheirFiles, readConflictUnitFiles, type VersionFiles } from './unit-files.ts';

type Side = 'theirs' | 'mine';

const SIDES = {
  theirs: { label: 'View their code', missing: "Couldn't load their version.", load: fetchTheirFiles },
  mine: { label: 'View my code', missing: "Couldn't load your version.", load: readConflictUnitFiles },
};

/** Both versions of a unit, one at a time. Each is read when it is first looked at, and kept. */
export function ConflictCode({ conflict, isBusy }: { conflict: ComponentConflict; isBusy: boolean }) {
  const [shown, setShown] = useState<Side | null>(null);
  const [files, setFiles] = useState<Partial<Record<Side, VersionFiles | 'loading'>>>({});
  const toggle = async (side: Side) => {
    setShown(shown === side ? null : side);
    // An empty list is truthy too, so a side that gave no files isn't asked for again while this
    // stays mounted. The 'loading' entry likewise keeps a second click from starting a second
    // load.
    if (files[side]) return;
    setFiles((now) => ({ ...now, [side]: 'loading' }));
    // A failed load becomes an empty list, for which Files shows the side's `missing` sentence.
    const texts = await SIDES[side].load(conflict).catch(() => []);
    // Both sides can be loading at once, so this builds on the latest state; the `files` of this
    // click could lack what the other side has stored since.
    setFiles((now) => ({ ...now, [side]: texts }));
  };
  return (
    <>
      <div className="conflict-card__toggles">
        {(['theirs', 'mine'] as const).map((side) => (
          <Button
            key={side}
            variant="ghost"
            size="small"
            aria-expanded={shown === side}
            disabled={isBusy}
            onClick={() => toggle(side)}
          >
            {SIDES[side].label}
          </Button>
        ))}
      </div>
      {shown && <Files files={files[shown] ?? 'loading'} missing={SIDES[shown].missing} />}
    </>
  );
}

function Files({ files, missing }: { files: VersionFiles | 'loading'; missing: string }) {
  if (files === 'loading') return <p className="conflict-card__note">Loading…</p>;
  if (files.length === 0) return <p className="conflict-card__note">{missing}</p>;
  return (
    // biome-ignore lint/a11y/noNoninteractiveTabindex: what scrolls has to be reached by key.
    <section className="conflict-card__code" aria-label="Files" tabIndex={0}>
      {files.map(([name, text]) => (
        <div key={name}>
          <h4 className="conflict-card__file">{name}</h4>
          <pre className="conflict-card__text">{text}</pre>
        </div>
      ))}
    </section>
  );
}
