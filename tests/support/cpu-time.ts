/** CPU time of this process in milliseconds. Unlike the clock, it stands still while other programs use the processor. */
export function cpuTime(): number {
  const { user, system } = process.cpuUsage();
  return (user + system) / 1000;
}
