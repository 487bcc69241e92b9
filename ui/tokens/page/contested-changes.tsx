/*
 * Lists the edits that clash with what others have changed, each with a button for their value and
 * one for one's own. The list is worked out from the editor's store at each render, so an entry
 * goes once its edit is dropped or no longer marked as contested. Both buttons hand the editor the
 * key of the edit, which for the fonts is `FONTS`, since these are flagged apart from the token
 * edits.
 */
import { shownPath } from '../../../common/tokens/token-tree.ts';
import './contested-changes.css';
import { valueText } from '../../../common/tokens/token-notation.ts';
import { Alert, Button } from '../../kit/kit.ts';
import { useStore } from '../../store/store.ts';
import { FONTS } from '../state/edit-history.ts';
import type { TokenEditor } from '../state/token-editor.ts';

/** What others have changed as well. It stays until somebody decides, since a save would put one value over the other. */
export function ContestedChanges({ editor }: { editor: TokenEditor }) {
  const edits = useStore(editor.state, (now) => now.edits);
  const fontsContested = useStore(editor.state, (now) => now.fontsContested);
  // `before` is read as the others' value, and its absence means that they deleted the token.
  // One's own deletion is told by the kind of the edit, not by its token.
  const contested = [...edits]
    .filter(([, edit]) => edit.contested)
    .map(([key, { path, mode, kind, token, before }]) => ({
      key,
      name: mode ? `${shownPath(path)} (${mode})` : shownPath(path),
      theirs: before ? valueText(before.$value) : 'deleted',
      mine: kind === 'delete' ? 'deleted' : valueText(token.$value),
    }));
  // Fonts have no single value to show. With empty texts the buttons read just "Theirs" and
  // "Mine", without a colon.
  if (fontsContested) contested.push({ key: FONTS, name: 'Fonts', theirs: '', mine: '' });
  if (contested.length === 0) return null;
  return (
    <div className="token-notices__message">
      <Alert variant="warning">
        Others have changed the same. Nothing is saved until you choose what stays:
        <ul className="contested-changes">
          {contested.map(({ key, name, theirs, mine }) => (
            <li key={key} className="contested-changes__change">
              <span className="contested-changes__name">{name}</span>
              <Button
                variant="secondary"
                size="small"
                title={theirs}
                aria-label={`${name}: take theirs ${theirs}`}
                onClick={() => void editor.dropChange(key)}
              >
                {`Theirs${theirs && `: ${theirs}`}`}
              </Button>
              <Button
                variant="secondary"
                size="small"
                title={mine}
                aria-label={`${name}: keep mine ${mine}`}
                onClick={() => editor.keepMine(key)}
              >
                {`Mine${mine && `: ${mine}`}`}
              </Button>
            </li>
          ))}
        </ul>
      </Alert>
    </div>
  );
}
