/*
 * Turns the text of a DESIGN.md into prompt blocks. The three exported builders differ in their
 * instructions and share one helper, which places the trimmed and capped file below them between
 * two marker lines.
 */
import { cutText } from '../../common/text/cut-text.ts';
import { DESIGN_MD_MAX_CHARS } from './design-md.ts';

export function capDesignMdText(text: string): string {
  return cutText(text, DESIGN_MD_MAX_CHARS);
}

/**
 * Trimming comes before the cap, so blank space around the text uses up none of the limit. The
 * markers are added after it, so even a cut file keeps its end marker.
 */
const withFile = (instructions: string[], text: string) =>
  [...instructions, '', '--- DESIGN.md ---', capDesignMdText(text.trim()), '--- end DESIGN.md ---'].join('\n');

/** For every request in a project that has a DESIGN.md of its own. */
export function designMdPromptBlock(text: string): string {
  // Here the tokens are the source of values and the file gives guidance only, the reverse of the
  // import prompt, which takes the file's values verbatim.
  return withFile(
    [
      "This project has a DESIGN.md that describes its visual identity: follow its prose (overview, mood, do's and don'ts) when you design components, but take every value from the tokens, which already carry its values, and never copy raw values from it.",
    ],
    text,
  );
}

/** For the tokens of a new system that has to look as its DESIGN.md says. */
export function designMdImportPrompt(text: string): string {
  // `newSystemPrompt` puts this last, in place of its own line about the questionnaire, so the ban
  // on asking has to be repeated here.
  return withFile(
    [
      'The user imported a DESIGN.md: its front matter holds exact design tokens, its Markdown says how to apply them. It is the source of truth for this design system.',
      '- Use every color, font family, font size, radius and spacing value of the front matter verbatim. Never adjust, round or improve one.',
      '- Map each DESIGN.md token onto the closest existing primitive or semantic token name: a primary color onto the brand scale that the primary semantic color points at, a medium radius onto the medium radius token, a body text style onto the body font family and size. Build full primitive scales around the given colors, so that every existing key stays filled; the given hex value stands unchanged in its scale and is what the matching semantic token points at.',
      "- Where the DESIGN.md is silent, derive values from its prose (overview, elevation, shapes, do's and don'ts), and keep the existing defaults otherwise.",
      '- Do not call present_questionnaire. The DESIGN.md answers it.',
    ],
    text,
  );
}

/** For a DESIGN.md that came with one piece of work. */
export function designMdReferencePrompt(fileName: string, text: string): string {
  // Unlike an import, this leaves primitive and semantic tokens alone, because the file counts for
  // one piece of work. New values may only become component tokens.
  return withFile(
    [
      `The user attached a DESIGN.md, "${fileName}", as the design reference for this work. Follow its look and its guidance (do's and don'ts, component entries).`,
      'Do not change primitive or semantic tokens for it. Use existing tokens where they match, and add component tokens for values that it defines for this component and that no existing token carries.',
    ],
    text,
  );
}
