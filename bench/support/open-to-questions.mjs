// Imported by the application before all else: its browser then has a port, through which its pages answer.
// Plain JavaScript, since to take types out would slow down what is measured.
import childProcess from 'node:child_process';
import { syncBuiltinESMExports } from 'node:module';

const { spawn } = childProcess;
childProcess.spawn = (command, args, options) => {
  const isBrowser = args.includes('--remote-debugging-pipe');
  return spawn(command, isBrowser ? [...args, ...process.env.BROWSER_FLAGS.split(' ')] : args, options);
};
syncBuiltinESMExports();
