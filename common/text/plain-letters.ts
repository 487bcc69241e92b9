/** Letters that no accent can be taken off. */
const OTHERS: Record<string, string> = { ß: 'ss', æ: 'ae', œ: 'oe', ø: 'o', ł: 'l', đ: 'd', ð: 'd', þ: 'th', ı: 'i' };

/** "Für" becomes "Fur". What has no plain letter stays as it is. */
export function plainLetters(text: string): string {
  const bare = text
    .normalize('NFD')
    .replace(/\p{Diacritic}/gu, '')
    .normalize('NFC');
  return bare.replace(/[ßæœøłđðþı]/gi, (letter) => {
    const plain = OTHERS[letter.toLowerCase()] ?? letter;
    return letter === letter.toLowerCase() ? plain : plain.charAt(0).toUpperCase() + plain.slice(1);
  });
}
