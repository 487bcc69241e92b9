/**
 * What people set for their own terminal changes what git prints, which files it means, and what a command does. The studio
 * goes by all three, so these go before the settings of the user and the repository. How files are stored stays theirs.
 */
export const OVERRULED_SETTINGS: [name: string, value: string][] = [
  // Would also run the program that the repository names for it.
  ['log.showSignature', 'false'],
  ['log.follow', 'false'],
  ['i18n.commitEncoding', 'UTF-8'],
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
  // Would refuse all that the studio writes, where line ends are kept as Windows has them.
  ['core.safecrlf', 'false'],
  // Lines that begin with "#", as those that name an issue do, would be left out.
  ['commit.cleanup', 'whitespace'],
  // Has somebody write the title by hand.
  ['revert.reference', 'false'],
  // Leaves conflict markers in files whose changes don't fit.
  ['merge.autoStash', 'false'],
  // Others push nothing, or branches that nobody has asked for.
  ['push.default', 'simple'],
];
