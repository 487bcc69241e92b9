/*
 * Lists the files of one version as foldable entries, with those that somebody has changed
 * unfolded. Content picks how a file is shown: a note, a picture, plain text or, where both sides
 * have a text, MarkedText. That one turns the two texts into marked lines and holds the one piece
 * of state, whether the unchanged parts are shown in full.
 */
import './version-preview.css';
import { useState } from 'react';
import type { ComparedFile, FileSide } from '../../../common/sync/components.ts';
import { counted } from '../../../common/text/counted.ts';
import { Badge } from '../../kit/kit.ts';
import { FilePicture } from './file-picture.tsx';
import { type MarkedLine, markedLines } from './marked-lines.ts';

const CHANGED_BY = { both: 'You both changed it', theirs: 'They changed it', mine: 'You changed it' };

/** One side's version. What the other side has otherwise comes first and is marked. */
export function VersionPreview({ files, side }: { files: readonly ComparedFile[]; side: FileSide }) {
  const label = side === 'theirs' ? 'Their version' : 'Your version';
  return (
    // biome-ignore lint/a11y/noNoninteractiveTabindex: what scrolls has to be reached by key.
    <section className="version-preview" aria-label={label} tabIndex={0}>
      {files.map((file) => (
        <details key={file.name} className="version-preview__file" open={file.changedBy !== null}>
          <summary className="version-preview__name">
            {file.name}
            {file.changedBy && (
              <Badge size="extra-small" variant={file.changedBy === 'both' ? 'warning' : 'neutral'}>
                {CHANGED_BY[file.changedBy]}
              </Badge>
            )}
          </summary>
          <Content file={file} side={side} />
        </details>
      ))}
    </section>
  );
}

function Content({ file, side }: { file: ComparedFile; side: FileSide }) {
  // From here on it is `own` and `other`, so the rest needn't ask whose version is on show.
  const [own, other] = side === 'theirs' ? [file.theirs, file.mine] : [file.mine, file.theirs];
  // Has to come first: null isn't a string either and would otherwise go to FilePicture.
  if (own === null) return <p className="version-preview__note">This version doesn’t have the file.</p>;
  if (typeof own !== 'string') return <FilePicture content={own} alt={file.name} />;
  // The other side lacks the file or has no text for it, so there are no lines to compare and
  // nothing is marked.
  if (typeof other !== 'string') return <pre className="version-preview__text">{own}</pre>;
  return <MarkedText own={own} other={other} side={side} />;
}

/** Only what differs with some lines around it, until somebody asks for the rest. */
function MarkedText({ own, other, side }: { own: string; other: string; side: FileSide }) {
  // Equal texts start out whole, as they have no change to show lines around, and all would be
  // folded away.
  const [isWhole, setIsWhole] = useState(own === other);
  return (
    <pre className="version-preview__text">
      {markedLines(own, other, isWhole).map((line, place) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: the lines of a version stay as they are.
        <Line key={place} line={line} side={side} onMore={() => setIsWhole(true)} />
      ))}
    </pre>
  );
}

function Line({ line, side, onMore }: { line: MarkedLine; side: FileSide; onMore: () => void }) {
  switch (line.kind) {
    case 'same':
      // The lines come without their ends, and the `pre` needs the break to keep them apart.
      return <span className="version-preview__line">{`${line.text}\n`}</span>;
    case 'own':
      return <mark className="version-preview__line">{`${line.text}\n`}</mark>;
    // The missing lines belong to the other side, so the words are swapped: two of them in their
    // version read as "of yours aren't here".
    case 'lacking':
      return (
        <mark className="version-preview__line version-preview__line--lacking">
          {counted(line.count, 'line')} of {side === 'theirs' ? 'yours' : 'theirs'}{' '}
          {line.count === 1 ? 'isn’t' : 'aren’t'} here
        </mark>
      );
    // There is one flag for the whole text, so a click on any gap opens all of them.
    case 'skip':
      return (
        <button type="button" className="version-preview__skip" onClick={onMore}>
          Show {counted(line.count, 'unchanged line')}
        </button>
      );
  }
}
