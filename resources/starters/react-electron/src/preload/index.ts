/*
 * Gives the page the platform's name as window.desktopApi, without handing it Node's process
 * object.
 */
import { contextBridge } from 'electron';

contextBridge.exposeInMainWorld('desktopApi', { platform: process.platform });
