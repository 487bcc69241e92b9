/*
 * Checks that notedFolder finds a named folder in an exported registry text, with the value spread
 * over several lines.
 */
import { expect, test } from 'vitest';
import { notedFolder } from './usual-places.ts';

test('Documents is found where OneDrive has moved it', () => {
  // As Windows exports it.
  const exported = [
    'Windows Registry Editor Version 5.00',
    '',
    '[HKEY_CURRENT_USER\\Software\\Microsoft\\Windows\\CurrentVersion\\Explorer\\User Shell Folders]',
    '"Personal"=hex(2):25,00,55,00,53,00,45,00,52,00,50,00,52,00,4f,00,46,00,49,00,\\',
    '  4c,00,45,00,25,00,5c,00,4f,00,6e,00,65,00,44,00,72,00,69,00,76,00,65,00,20,\\',
    '  00,2d,00,20,00,4d,00,fc,00,6c,00,6c,00,65,00,72,00,00,00',
    '"Recent"=hex(2):25,00,00,00',
  ].join('\r\n');
  const env = { USERPROFILE: 'C:\\Users\\ana' };
  // The start of the path comes from the env passed in.
  expect(notedFolder(exported, 'Personal', env)).toBe('C:\\Users\\ana\\OneDrive - Müller');
  // A name without an entry gives null, not an error.
  expect(notedFolder(exported, 'Desktop', env)).toBeNull();
});
