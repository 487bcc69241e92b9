/*
 * Shows the menu, message box or file dialog that a question asks for, and passes what comes of it
 * out through a queue of steps. The driver of the page calls `ask` and then `next` until a step
 * carries the answer. A step may instead carry a numbered request about a place, which `reply` has
 * to settle with the same number before the dialog can go on.
 */
import type { Desk, DeskReply, DeskRequest, Place, Question, Step } from '../page-protocol.ts';
import { askForFiles } from './file-dialog.ts';
import { askMenu } from './menu-bar.ts';
import { askMessage } from './message-box.ts';

const steps: Step[] = [];
/**
 * Does something only while `next` waits. It is a single slot, so one `next` may wait at a time.
 */
let wake = () => {};
const say = (step: Step) => {
  steps.push(step);
  wake();
};

const replies = new Map<number, (reply: DeskReply) => void>();
let lastId = 0;
function requestPlace(name: DeskRequest['name'], argument: Place): Promise<unknown> {
  return new Promise((resolve, reject) => {
    const id = ++lastId;
    replies.set(id, (reply) => ('failure' in reply ? reject(new Error(reply.failure)) : resolve(reply.value)));
    say({ request: { id, name, argument } });
  });
}

function answerTo(question: Question): Promise<unknown> {
  if (question.kind === 'menu') return askMenu(question.menu, question.open);
  // Without a page below, the window itself is the dialog.
  if (window.top === window) document.documentElement.dataset.alone = '';
  if (question.kind === 'message') {
    document.title = question.message.title;
    return askMessage(question.message);
  }
  document.title = question.files.title;
  return askForFiles(question.files, requestPlace);
}

const desk: Desk = {
  // Returns at once: the file dialog may need replies before it has an answer.
  ask: (question) => void answerTo(question).then((answer) => say({ answer })),
  next: async () => {
    while (steps.length === 0) {
      await new Promise<void>((resolve) => {
        wake = resolve;
      });
    }
    return steps.shift() as Step;
  },
  reply: (text) => {
    const reply = JSON.parse(text) as DeskReply;
    replies.get(reply.id)?.(reply);
    replies.delete(reply.id);
  },
};

// An Enter that is held was meant for what has opened this: it would answer before anybody has read the question.
const keepRepeats = (event: KeyboardEvent) => {
  if (event.key !== 'Enter' || !event.repeat) return;
  event.preventDefault();
  event.stopImmediatePropagation();
};
window.addEventListener('keydown', keepRepeats, { capture: true });

Object.assign(window, { desk });
