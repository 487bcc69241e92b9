import { readDesignMd } from '../../bridge/guidance.ts';
import { useAnswer } from '../../store/answer.ts';
import { useStore } from '../../store/store.ts';
import { libraryFiles } from '../../workspace/library-files.ts';

/** What the design system is for, in the words of its design brief. */
export function useSystemPurpose(): string | undefined {
  const version = useStore(libraryFiles, (now) => now.version);
  // The brief may have changed along with the library.
  return useAnswer(readPurpose, undefined, version);
}

async function readPurpose(): Promise<string | undefined> {
  const brief = await readDesignMd();
  if (!brief) return undefined;
  // The parser of design briefs is large, and few projects have one.
  return (await import('../../inspiration/design-md.ts')).designMdExcerpt(brief);
}
