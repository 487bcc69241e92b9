/*
 * Asks whether a new plugin may take over from an earlier one of the same id, and says what
 * happens to the saved values and files. The user's choice goes back through answer.
 */
import type { PluginIdentity, PluginReplacement } from '../../../common/extensions/plugins.ts';
import { ReplacementDialog } from '../panel/replacement-dialog.tsx';

export interface ReplacementQuestionProps extends PluginReplacement {
  answer: (isAgreed: boolean) => void;
}

/** Two plugins of one id can't be installed together, and the new one may be anybody's. */
export function ReplacementQuestion(question: ReplacementQuestionProps) {
  // With isGone the earlier plugin is no longer installed, so the dialog speaks of installing
  // instead of replacing, and keepsSettings and keepsFiles play no part.
  const { replaces, by, isGone, keepsSettings, keepsFiles, answer } = question;
  return (
    <ReplacementDialog
      title={isGone ? `Install "${by.name}"?` : `Replace "${replaces.name}"?`}
      {...(isGone && { action: 'Install' })}
      answer={answer}
    >
      <p>
        {isGone
          ? `${described(by)} calls itself "${replaces.name}", as a plugin did that you had here before. Nobody knows whether both have the same maker.`
          : `${described(by)} takes the place of ${described(replaces)}, which you have installed.`}
      </p>
      <p>
        {isGone
          ? 'It starts switched off. The values saved for the earlier one are deleted, passwords included.'
          : consequence(keepsSettings, keepsFiles)}
      </p>
    </ReplacementDialog>
  );
}

function consequence(keepsSettings: boolean, keepsFiles: boolean): string {
  if (keepsSettings) {
    return 'It gets the saved values of the installed one, passwords included, and starts at once if that one is switched on.';
  }
  // The files are mentioned only when they are lost as well.
  const lost = keepsFiles ? '' : ', and so is what it has stored in its folder';
  return `It starts switched off. The saved values of the installed one are deleted, passwords included${lost}.`;
}

function described({ name, version, catalogue }: PluginIdentity): string {
  // Undefined and null differ here: undefined is an unknown origin, null an archive. A plugin
  // "Notes" of version 1.2 with null reads: "Notes" 1.2 (from an archive).
  const origin =
    catalogue === undefined ? 'of unknown origin' : catalogue === null ? 'from an archive' : `from ${catalogue}`;
  return `"${name}"${version ? ` ${version}` : ''} (${origin})`;
}
