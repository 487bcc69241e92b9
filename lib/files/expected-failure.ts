/** For `catch`: passes over a failure of the file system with one of the codes, such as "ENOENT", and no other. */
export function passOver(...codes: string[]) {
  return (error: NodeJS.ErrnoException): void => {
    if (!codes.includes(error.code ?? '')) throw error;
  };
}

/** Whether a failure is the system's refusal of a file or folder. */
export function isOfSystem(error: unknown): boolean {
  return error instanceof Error && typeof (error as NodeJS.ErrnoException).syscall === 'string';
}
