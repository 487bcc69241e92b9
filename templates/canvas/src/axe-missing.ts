/** Stands for axe-core in a library that has none. */
export default null;
