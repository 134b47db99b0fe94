//! First program of a service: it stays, and answers at /healthz whether it is well.
//! PORT names another port than 8790.

use std::{
    env,
    io::{BufRead, BufReader, Read, Result, Write},
    net::{TcpListener, TcpStream},
    process, thread,
    time::Duration,
};

const SERVICE: &str = env!("CARGO_PKG_NAME");

fn main() {
    let port = env::var("PORT").ok().filter(|port| !port.is_empty());
    let address = format!("127.0.0.1:{}", port.as_deref().unwrap_or("8790"));
    let listener = TcpListener::bind(&address).unwrap_or_else(|error| {
        eprintln!("[{SERVICE}] {address}: {error}");
        process::exit(1);
    });
    println!("[{SERVICE}] listening on http://{address}");
    for client in listener.incoming().flatten() {
        // Who goes away before the answer has no use for it.
        thread::spawn(|| answer(client).ok());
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
