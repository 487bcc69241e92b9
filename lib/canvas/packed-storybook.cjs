/** Starts a Storybook whose packages Yarn keeps packed: only a process that has loaded Yarn's file can find it. */
const { dirname, join } = require('node:path');
const { pathToFileURL } = require('node:url');

const manifest = require.resolve('storybook/package.json', { paths: [process.cwd()] });
const { bin } = require(manifest);
process.argv[1] = join(dirname(manifest), typeof bin === 'string' ? bin : bin.storybook);
void import(pathToFileURL(process.argv[1]).href);
