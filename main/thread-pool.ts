// A network disk that is away keeps the thread of every question to it, for minutes. Of the usual four, the recent
// projects on such a disk would leave none, and no other file could be read.
process.env.UV_THREADPOOL_SIZE ??= '16';
