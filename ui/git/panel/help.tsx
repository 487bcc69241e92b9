/*
 * Turns the help that gitWork holds after a refused action into a form or a question with buttons.
 * Help covers a missing author, a stale lock and possible secrets, while RemoteHelp covers the two
 * cases that concern the remote, so each refusal shows up in one place. Choosing a remedy starts
 * new work, which clears the help at once; a further refusal can set it again. Cancel only clears
 * the help and runs nothing.
 */
import { type FormEvent, type ReactNode, useState } from 'react';
import type { GitAuthor } from '../../../common/project/git.ts';
import { counted } from '../../../common/text/counted.ts';
import { Button, bringIntoView, TextInput } from '../../kit/kit.ts';
import { useStore } from '../../store/store.ts';
import { gitState, pushRemote, removeStaleLock, setAuthor } from '../git-state.ts';
import { gitWork, pull } from './git-work.ts';

/** What the designer can do about a refusal, after which the action is tried again. */
export function Help({ isBlocked }: { isBlocked: boolean }) {
  const help = useStore(gitWork, (now) => now.help);
  if (!help) return null;
  // For 'author' and 'lock', after runs the remedy and repeats the refused action only if the
  // remedy went well. For 'secrets' there is nothing to remedy first, so again repeats the action
  // with the designer's choice.
  switch (help.about) {
    case 'author':
      return <AuthorForm isBlocked={isBlocked} onSave={(author) => help.after(() => setAuthor(author))} />;
    case 'lock':
      return (
        <Question
          text="A git command that crashed has left this repository locked. No git is running on this computer, so the lock can be removed."
          choices={[['Remove the lock', () => help.after(removeStaleLock)]]}
          isBlocked={isBlocked}
        />
      );
    case 'secrets':
      return (
        <Question
          text={
            <>
              {help.files.length === 1 ? 'A new file' : counted(help.files.length, 'new file')} may hold passwords or
              keys, and everybody who has the repository could read them: <strong>{help.files.join(', ')}</strong>
            </>
          }
          choices={[
            [`Commit without ${help.files.length === 1 ? 'it' : 'them'}`, () => help.again('leave out')],
            ['Commit all', () => help.again('commit')],
          ]}
          isBlocked={isBlocked}
        />
      );
    // 'parted commits' and 'new remote' end up here, because RemoteHelp shows them.
    default:
      return null;
  }
}

/** As `Help`, where the remote has something that is missing here. */
export function RemoteHelp({ isBlocked }: { isBlocked: boolean }) {
  const help = useStore(gitWork, (now) => now.help);
  const { branch, defaultBranch } = useStore(gitState, (now) => now);
  // This help carries no retry of its own. The choice calls pull with putAside set, which is
  // itself the complete action.
  if (help?.about === 'parted commits') {
    return (
      <Question
        text={
          <>
            You and the remote each have new commits on <strong>{branch}</strong>. Yours can move to a branch of their
            own, from which you can open a pull request. This one then follows the remote.
          </>
        }
        choices={[['Put mine aside and pull', () => pull(true)]]}
        isBlocked={isBlocked}
      />
    );
  }
  // Joining is the remedy here: pushRemote(true) runs first, and the push that was refused follows
  // if that succeeded. On 'topic' with 'main' as the default branch, the text adds that the main
  // branch is pushed as well; on 'main' it doesn't.
  if (help?.about !== 'new remote') return null;
  return (
    <Question
      text={
        <>
          The remote holds only the files that it was created with, such as a README, and shares no history with this
          project. The two can be joined: your files stay as they are, and the missing ones are added.
          {branch !== defaultBranch && ' Your main branch is pushed as well.'}
        </>
      }
      choices={[['Join and push', () => help.after(() => pushRemote(true))]]}
      isBlocked={isBlocked}
    />
  );
}

/**
 * The order of choices matters, since the first one gets the primary button. Labels must differ
 * within a question, because they also serve as React keys.
 */
interface QuestionProps {
  text: ReactNode;
  /** The safe one first. */
  choices: [label: string, choose: () => unknown][];
  /**
   * Disables the choices but not Cancel, so a question can be put away while git or the agent is
   * at work.
   */
  isBlocked: boolean;
}

function Question({ text, choices, isBlocked }: QuestionProps) {
  return (
    <div ref={bringIntoView} className="git-panel__notice" role="alert">
      <p className="git-panel__text">{text}</p>
      <div className="git-panel__row">
        {choices.map(([label, choose], index) => (
          <Button
            key={label}
            size="small"
            variant={index === 0 ? 'primary' : 'secondary'}
            disabled={isBlocked}
            onClick={() => void choose()}
          >
            {label}
          </Button>
        ))}
        <Button size="small" variant="ghost" onClick={() => gitWork.set({ help: null })}>
          Cancel
        </Button>
      </div>
    </div>
  );
}

/**
 * The draft stays local until it is submitted. onSave receives it as typed: trimming serves only
 * to keep the button disabled while a field is blank, so ' Ada ' is passed on with its spaces.
 */
function AuthorForm({ isBlocked, onSave }: { isBlocked: boolean; onSave: (author: GitAuthor) => unknown }) {
  const [author, setAuthorDraft] = useState<GitAuthor>({ name: '', email: '' });
  const save = (event: FormEvent) => {
    event.preventDefault();
    void onSave(author);
  };
  // Called as a plain function and not used as a component. A component defined in here would be a
  // new type on every render, and the input would lose focus at each keystroke. The key doubles as
  // the autocomplete hint, for which 'name' and 'email' are both standard values.
  const field = (key: keyof GitAuthor, label: string, type: 'text' | 'email') => (
    <TextInput
      size="small"
      type={type}
      placeholder={label}
      aria-label={label}
      autoComplete={key}
      value={author[key]}
      disabled={isBlocked}
      onChange={(event) => setAuthorDraft({ ...author, [key]: event.currentTarget.value })}
    />
  );
  return (
    <form ref={bringIntoView} className="git-panel__notice" onSubmit={save}>
      <p className="git-panel__text" role="alert">
        Git signs every commit, and doesn’t know your name yet. It is kept for this repository only.
      </p>
      <div className="git-panel__row">{field('name', 'Your name', 'text')}</div>
      <div className="git-panel__row">{field('email', 'Your e-mail address', 'email')}</div>
      <div className="git-panel__row">
        <Button size="small" type="submit" disabled={isBlocked || !author.name.trim() || !author.email.trim()}>
          Save and commit
        </Button>
        <Button size="small" variant="ghost" onClick={() => gitWork.set({ help: null })}>
          Cancel
        </Button>
      </div>
    </form>
  );
}
