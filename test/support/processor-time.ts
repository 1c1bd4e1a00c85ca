/**
 * How many milliseconds of the processor this thread takes for something. Unlike the clock, that hardly depends on
 * what else the computer does.
 */
export async function processorTime(work: () => unknown): Promise<number> {
  const before = process.threadCpuUsage();
  await work();
  const { user, system } = process.threadCpuUsage(before);
  return (user + system) / 1000;
}
