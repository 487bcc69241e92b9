import highlighter from 'highlight.js/lib/core';
import yaml from 'highlight.js/lib/languages/yaml';

highlighter.registerLanguage('yaml', yaml);

export interface YamlLine {
  /** The line as markup, its text escaped. */
  html: string;
  /** The number of blanks at its start. */
  indent: number;
}

/** A colour that spans lines is taken up anew in each of them. */
export function highlightYamlLines(text: string): YamlLine[] {
  const open: string[] = [];
  const { value } = highlighter.highlight(text.replace(/\n$/, ''), { language: 'yaml' });
  const sources = text.split('\n');
  return value.split('\n').map((line, index) => {
    const start = open.join('');
    for (const [tag] of line.matchAll(/<[^>]*>/g)) {
      if (tag === '</span>') open.pop();
      else open.push(tag);
    }
    return {
      html: start + plainWords(line) + '</span>'.repeat(open.length),
      indent: (sources[index] as string).search(/\S|$/),
    };
  });
}

/** The highlighter takes a "no" or a number for a value wherever it stands, in the middle of a sentence too. */
function plainWords(line: string): string {
  return line.replace(/<span class="hljs-(?:literal|number)">([^<]*)<\/span>/g, (span, word: string, at: number) => {
    const beginsValue = /(?:^|[[{,]|"hljs-(?:attr|bullet)">[^<]*<\/span>)\s*$/.test(line.slice(0, at));
    const endsValue = /^\s*(?:$|[\]},]|<span class="hljs-comment")/.test(line.slice(at + span.length));
    return beginsValue && endsValue ? span : word;
  });
}
