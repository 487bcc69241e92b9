/** The way from a checkout of the design system to a first page in an application. */
import { isRecord } from '../../../common/values/records.ts';
import { block } from '../../components/package-example.ts';

export interface PackedLibrary {
  /** From the project's root, with "/". */
  directory: string;
  manifest: Record<string, unknown>;
  packageName: string;
  /** Paragraphs that end the way. */
  firstPage: string[];
}

/** The paragraphs; null for a library that can't be built as a package by the command that the studio gives it. */
export function roadText({ directory, manifest, packageName, firstPage }: PackedLibrary): string[] | null {
  const { scripts, version, engines } = manifest;
  if (!isRecord(scripts) || typeof scripts['build:lib'] !== 'string' || typeof version !== 'string') return null;
  const node = isRecord(engines) && typeof engines.node === 'string' ? ` (Node.js ${engines.node})` : '';
  const file = `${packageName.replace(/^@/, '').replace('/', '-')}-${version}.tgz`;
  return [
    '#### From this checkout to a page',
    `Build the package, beginning in the folder of this file${node}:`,
    block('sh', 'export DESIGN_SYSTEM="$PWD"', `cd ${quoted(directory)}`, 'npm install', 'npm run build:lib'),
    'Then install it, in the same terminal and in the application’s folder:',
    block('sh', `npm pack "$DESIGN_SYSTEM"/${quoted(directory)}`, `npm install ./${file}`),
    'Commit the packed file with the application, which installs it from there. Take both steps again after a change of the design system. Never link the folder itself, by `npm link` or by its path: its own copy of the framework would come along, and components fail beside a second one.',
    ...firstPage,
  ];
}

function quoted(path: string): string {
  return /^[\w./@-]+$/.test(path) ? path : `'${path.replaceAll("'", "'\\''")}'`;
}
