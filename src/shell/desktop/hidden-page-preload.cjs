/** Gives a hidden page in Electron its way to the shell. */
const { contextBridge, ipcRenderer } = require('electron');

contextBridge.exposeInMainWorld('tellShell', (text) => ipcRenderer.send('tell-shell', text));
