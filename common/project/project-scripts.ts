/** One entry of `scripts:` in a `platform.yml`. People write it by hand; other keys pass through unchanged. */
export interface ProjectScript {
  id?: string;
  command?: string;
  args?: string[];
  /** Relative to the project root, as is a request's. */
  cwd?: string;
  /** In milliseconds. */
  timeout?: number;
}

/** A file that a command runs, and that the agent has written. */
export interface FileOfAgent {
  /** In the project. */
  path: string;
  content: string;
}

export interface ScriptResult {
  /** Absent for a free command. */
  id?: string;
  command: string;
  args: string[];
  /** Absolute. */
  cwd: string;
  stdout: string;
  stderr: string;
  /** The command's own when it exited with one; 1 for any other failure. */
  exitCode: number;
}

export interface ProgramsState {
  /** Storybook, the canvas, token builds, hooks, checks and installations: all that runs what the folder holds. */
  areWaiting: boolean;
}
