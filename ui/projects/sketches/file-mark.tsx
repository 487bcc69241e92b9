import './file-mark.css';

/** The ending of the files that someone will write. */
export function FileMark({ ending }: { ending: string }) {
  return <span className="file-mark">.{ending}</span>;
}
