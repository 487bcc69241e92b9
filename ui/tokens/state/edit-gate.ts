import { requestWork } from '../../branches/work-gate.ts';
import type { TokenEditor } from './token-editor.ts';

type Edits = Pick<TokenEditor, 'updateToken' | 'addToken' | 'deleteToken' | 'updateFontConfig'>;

/** The editor's changes, the first of which asks whether the user may edit. Those that follow it need no asking. */
export function gatedEdits(editor: TokenEditor): Edits {
  const gate =
    <Call extends unknown[]>(edit: (...call: Call) => void) =>
    (...call: Call): void => {
      if (editor.state.get().isDirty) edit(...call);
      else requestWork({ kind: 'change', name: 'tokens' }, () => edit(...call));
    };
  return {
    updateToken: gate(editor.updateToken),
    addToken: gate(editor.addToken),
    deleteToken: gate(editor.deleteToken),
    updateFontConfig: gate(editor.updateFontConfig),
  };
}
