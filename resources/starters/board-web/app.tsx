/*
 * Shows a device's status on one page: the component renders a loading text first, asks
 * /api/status after it is mounted, and replaces the text with the answer or a failure message.
 */
import React, { useEffect, useState } from 'react';
import { createRoot } from 'react-dom/client';

function DeviceStatus() {
  const [status, setStatus] = useState('Loading device status…');

  // The empty dependency list keeps a new status from starting another request. A failed
  // connection and an answer that is not JSON both end in the catch.
  useEffect(() => {
    fetch('/api/status')
      .then((response) => response.json())
      .then((answer: { status: string }) => setStatus(answer.status))
      .catch(() => setStatus('Device unavailable'));
  }, []);

  return (
    <main>
      <h1>Device console</h1>
      <p role="status">{status}</p>
    </main>
  );
}

const root = document.getElementById('root');
if (root) createRoot(root).render(<DeviceStatus />);
