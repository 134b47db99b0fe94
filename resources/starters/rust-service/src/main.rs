//! First program of a service: it stays, and answers at /healthz whether it is well.
//! It listens at port 8790 or, where other services run, at the next free one. PORT names another.

use std::{
    env,
    io::{BufRead, BufReader, Read, Result, Write},
    net::{SocketAddr, TcpListener, TcpStream},
    process, thread,
    time::Duration,
};

const SERVICE: &str = env!("CARGO_PKG_NAME");

fn main() -> Result<()> {
    let listener = listen().unwrap_or_else(|error| {
        eprintln!("[{SERVICE}] {error}");
        process::exit(1);
    });
    println!("[{SERVICE}] listening on http://{}", listener.local_addr()?);
    for client in listener.incoming().flatten() {
        // Who goes away before the answer has no use for it.
        thread::spawn(|| answer(client).ok());
    }
    Ok(())
}

fn listen() -> Result<TcpListener> {
    match env::var("PORT") {
        Ok(port) if !port.is_empty() => TcpListener::bind(format!("127.0.0.1:{port}")),
        _ => {
            let ports = 8790..8800;
            let addresses: Vec<_> = ports
                .map(|port| SocketAddr::from(([127, 0, 0, 1], port)))
                .collect();
            // The first one that is free.
            TcpListener::bind(&addresses[..])
        }
    }
}

fn answer(mut client: TcpStream) -> Result<()> {
    client.set_read_timeout(Some(Duration::from_secs(5)))?;
    let mut lines = BufReader::new(client.try_clone()?.take(8192)).lines();
    let request = lines.next().transpose()?.unwrap_or_default();
    for line in lines {
        if line?.is_empty() {
            break;
        }
    }
    let (status, body) = match request.split(' ').nth(1) {
        Some("/healthz") => (
            "200 OK",
            format!("{{\"ok\":true,\"service\":\"{SERVICE}\"}}\n"),
        ),
        _ => ("404 Not Found", "{\"ok\":false}\n".to_string()),
    };
    write!(
        client,
        "HTTP/1.1 {status}\r\nContent-Type: application/json\r\nContent-Length: {}\r\nConnection: close\r\n\r\n{body}",
        body.len()
    )
}
