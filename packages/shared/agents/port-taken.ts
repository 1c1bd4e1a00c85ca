/** Why no agent gets in, and what helps. The service goes on trying by itself. */
export const portTaken = (port: number) => ({
  message: `Agents can't connect: another program uses port ${port}.`,
  next: 'Close that program, and the service takes the port within seconds.',
});
