"""Says what a service would make of an HTTP request, with libraries that share none of our code.

In: the request and the secrets as JSON. Out: a line for the OAuth signature, if there is one, and one for each part of
a multipart body. Pictures are named by their SHA-1.
"""
import base64
import email
import email.policy
import hashlib
import json
import sys

from oauthlib.common import Request
from oauthlib.oauth1.rfc5849 import signature

given = json.load(sys.stdin)
headers, body = given["headers"], base64.b64decode(given["body"])
kind = headers.get("content-type", "")
texts, lines = [], []

if kind.startswith("multipart/form-data"):
    message = email.message_from_bytes(b"Content-Type: %s\r\n\r\n%s" % (kind.encode(), body), policy=email.policy.HTTP)
    assert not message.defects, message.defects
    for part in message.iter_parts():
        name, declared = part.get_param("name", header="content-disposition"), part["content-type"]
        content = part.get_payload(decode=True)
        if content.startswith(b"\x89PNG"):
            lines.append(f"{name}={hashlib.sha1(content).hexdigest()} {declared} {part.get_filename()}")
        else:
            texts.append((name, content.decode()))
            lines.append(f"{name}={content.decode()}")

if headers.get("authorization", "").startswith("OAuth "):
    form = body.decode() if kind == "application/x-www-form-urlencoded" else None
    values = signature.collect_parameters(body=form, headers=headers, exclude_oauth_signature=False)
    request = Request(given["address"], given["method"])
    request.signature = dict(values)["oauth_signature"]
    request.params = [pair for pair in values if pair[0] != "oauth_signature"] + (texts if given["signsTexts"] else [])
    token = dict(values).get("oauth_token", "")
    good = signature.verify_hmac_sha1(request, given["consumerSecret"], given["tokenSecrets"].get(token, ""))
    lines.insert(0, f"signed by {dict(values)['oauth_consumer_key']} {token}".strip() if good else "forged")

sys.stdout.buffer.write("|".join(lines).encode())
