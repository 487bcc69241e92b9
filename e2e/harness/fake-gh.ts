import { chmod } from 'node:fs/promises';
import { delimiter } from 'node:path';
import type { Repository } from '../../lib/git/git-command.ts';
import { freshProject } from './project.ts';

export const SIGNED_IN = { '--version': 'gh version 2.80.0', 'auth status': '', 'api user': 'ada' };

/**
 * A `gh` for one repository's PATH: answers a command that begins with one of the texts, fails any other, and notes
 * what it was asked.
 */
export async function withGh({ repository }: { repository: Repository }, answers: Record<string, string>) {
  const cases = Object.entries(answers).map(([start, answer]) => `${quote(start)}*) printf %s ${quote(answer)} ;;`);
  const script = `#!/bin/sh
printf '%s\\n' "$*" >> "$0.log"
case "$*" in ${cases.join('\n')}
*) echo "no answer to $*" >&2; exit 1 ;; esac`;
  const folder = await freshProject({ gh: script, 'gh.log': '' });
  await chmod(folder.at('gh'), 0o755);
  repository.env.PATH = `${folder.root}${delimiter}${repository.env.PATH}`;
  return { asked: async () => (await folder.text('gh.log')).split('\n').filter(Boolean) };
}

function quote(text: string): string {
  return `'${text.replaceAll("'", `'\\''`)}'`;
}
