import { LongList } from '../../kit/kit.ts';

export function ChangedFiles({ files }: { files: string[] }) {
  return (
    // The keyboard has to be able to scroll it.
    <LongList className="git-panel__files" aria-label="Changed files" tabIndex={0} rows={files} rowHeight={24}>
      {(file) => (
        <li key={file} className="git-panel__file" title={file}>
          <bdi>{file}</bdi>
        </li>
      )}
    </LongList>
  );
}
