/**
 * What people set for their own terminal changes what git prints, and which files it means. The studio reads git's answers,
 * so these go before every setting of the user's and the repository's. What decides how files are stored isn't among them.
 */
export const PLAIN_ANSWERS: [name: string, value: string][] = [
  // Would also run the program that the repository names for it.
  ['log.showSignature', 'false'],
  ['log.follow', 'false'],
  ['i18n.logOutputEncoding', 'UTF-8'],
  ['core.quotePath', 'false'],
  ['column.ui', 'never'],
  ...['ui', 'branch', 'diff', 'status'].map((part): [string, string] => [`color.${part}`, 'false']),
  // Paths would begin at the project's folder, and files around it be missing.
  ['diff.relative', 'false'],
  ['diff.noprefix', 'false'],
  ['diff.mnemonicPrefix', 'false'],
  ['diff.renames', 'true'],
  ['status.renames', 'true'],
  // Git fails where the file is missing.
  ['diff.orderFile', '/dev/null'],
  // Files that were only touched would count as changed.
  ['diff.autoRefreshIndex', 'true'],
];
