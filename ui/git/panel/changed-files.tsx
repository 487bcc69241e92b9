import { useRef } from 'react';
import { useViewWindow } from '../../kit/kit.ts';

/** As the stylesheet draws them: files out of sight take up their place all the same. */
const LINE = 24;

export function ChangedFiles({ files }: { files: string[] }) {
  const list = useRef<HTMLUListElement>(null);
  const { from, to } = useViewWindow(list);
  const first = Math.max(0, Math.floor(from / LINE));
  const last = Math.ceil(to / LINE);
  return (
    // biome-ignore lint/a11y/noNoninteractiveTabindex: the keyboard has to be able to scroll it
    <ul ref={list} className="git-panel__files" aria-label="Changed files" tabIndex={0}>
      <li style={{ height: first * LINE }} aria-hidden="true" />
      {files.slice(first, last).map((file) => (
        <li key={file} className="git-panel__file" title={file}>
          <bdi>{file}</bdi>
        </li>
      ))}
      <li style={{ height: Math.max(0, files.length - last) * LINE }} aria-hidden="true" />
    </ul>
  );
}
